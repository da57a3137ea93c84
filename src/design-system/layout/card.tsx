import { Slot } from "radix-ui/slot"
import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

export interface CardProps extends ComponentProps<"div"> {
  /** Both look the same. The variant is set as `data-variant`, for styles and callers. */
  readonly variant?: "default" | "flat" | undefined
  readonly asChild?: boolean | undefined
}

export const Card = ({ variant = "default", asChild = false, className, ...props }: CardProps) => {
  const Root = asChild ? Slot : "div"
  return (
    <Root
      data-slot="card"
      data-variant={variant}
      className={cn("rounded border border-border bg-card text-card-foreground", className)}
      {...props}
    />
  )
}

export const CardHeader = ({ className, ...props }: ComponentProps<"div">) => (
  <div data-slot="card-header" className={cn("flex flex-col gap-1 p-4", className)} {...props} />
)

export const CardContent = ({ className, ...props }: ComponentProps<"div">) => (
  <div data-slot="card-content" className={cn("px-4 pb-4 first:pt-4", className)} {...props} />
)
