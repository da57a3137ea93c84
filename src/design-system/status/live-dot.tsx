import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

/** Marks a running recording, beside a text that says so. Inside a badge it has no halo. */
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
