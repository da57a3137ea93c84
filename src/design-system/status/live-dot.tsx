import type { ComponentProps } from "react"
import { useWindowFocus } from "../hooks/use-window-focus.ts"
import { cn } from "../styles/cn.ts"

/**
 * Marks a running recording, beside a text that says so. Inside a badge it has no halo. It breathes four times whenever
 * the user turns to the window, not throughout the call: the browser draws every frame of an animation, however few of
 * them differ.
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
