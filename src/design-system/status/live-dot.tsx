import type { ComponentProps } from "react"
import { useWindowFocus } from "../hooks/use-window-focus.ts"
import { cn } from "../styles/cn.ts"

/**
 * Marks a running recording, beside a text that says so. Inside a badge it has no halo. It breathes only while the window
 * has the focus: the browser draws every frame of an animation, which would nearly double what a silent call costs.
 */
export const LiveDot = ({ halo = true, className, ...props }: ComponentProps<"span"> & { readonly halo?: boolean }) => (
  <span
    aria-hidden
    className={cn(
      "inline-block size-2 shrink-0 rounded-full bg-status-live",
      useWindowFocus() && "animate-marker-breathe",
      halo && "ring-3 ring-status-live/24",
      className,
    )}
    {...props}
  />
)
