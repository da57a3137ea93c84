import type { ComponentProps } from "react"
import { cn } from "#design-system/styles/cn.ts"

/** The call panel's window is see-through, so each part of it brings its own ground. */
export const RoundedPanel = ({ className, ...props }: ComponentProps<"div">) => (
  <div className={cn("overflow-clip rounded-large border border-border-strong bg-background", className)} {...props} />
)
