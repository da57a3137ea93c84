import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

/** A placeholder for content that is still loading. The caller gives it the size of that content. */
export const Skeleton = ({ className, ...props }: ComponentProps<"div">) => (
  <div aria-hidden data-slot="skeleton" className={cn("animate-skeleton rounded bg-plate", className)} {...props} />
)
