import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

/** A bar in the place of what is still loading; the caller gives it that shape. */
export const Skeleton = ({ className, ...props }: ComponentProps<"div">) => (
  <div aria-hidden data-slot="skeleton" className={cn("animate-skeleton rounded bg-plate", className)} {...props} />
)
