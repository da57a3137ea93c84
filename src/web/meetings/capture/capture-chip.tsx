import type { ComponentProps } from "react"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"

export type CaptureVariant = "default" | "calendarRow"

export const captureChipClasses = (variant: CaptureVariant): string =>
  cn(
    "inline-flex h-8 shrink-0 items-center border border-border type-button whitespace-nowrap text-foreground",
    variant === "calendarRow" ? "rounded-full" : "rounded",
  )

interface StatusProps extends ComponentProps<"output"> {
  readonly "aria-label": string
  readonly variant: CaptureVariant
}

export const TransitionalStatus = ({ variant, className, children, ...props }: StatusProps) => (
  <output className={cn(captureChipClasses(variant), "gap-2 px-3", className)} {...props}>
    <Spinner size="sm" />
    {children}
  </output>
)

export const RemovingStatus = ({ variant }: { readonly variant: CaptureVariant }) => (
  <TransitionalStatus aria-label="Removing…" variant={variant} className="text-muted-foreground">
    Removing...
  </TransitionalStatus>
)
