import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

/** Something is being recorded. A plain word beside it says so; inside a badge it has no halo. */
export const LiveDot = ({ halo = true, className, ...props }: ComponentProps<"span"> & { readonly halo?: boolean }) => (
  <span
    aria-hidden
    className={cn(
      "inline-block size-2 shrink-0 animate-marker-breathe rounded-full bg-status-live",
      halo && "ring-3 ring-status-live/24",
      className,
    )}
    {...props}
  />
)
