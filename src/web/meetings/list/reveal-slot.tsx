import { type ReactNode, useLayoutEffect, useRef } from "react"
import { cn } from "#design-system/styles/cn.ts"

/**
 * Hidden until the row (`group/row`) is hovered, holds the focus or has its menu open. Always shown on touch screens,
 * and in the narrow layout, where it has a line of its own.
 */
export const HOVER_REVEAL_CLASSES =
  "transition-opacity md:[@media(hover:hover)]:group-[:not(:hover,:focus-within,:has([aria-expanded=true]))]/row:opacity-0"

const IGNORES_POINTER_WHILE_HIDDEN =
  "md:[@media(hover:hover)]:group-[:not(:hover,:focus-within,:has([aria-expanded=true]))]/row:pointer-events-none"

/** A row's action. When it leaves the page with the focus in it, the control before it takes the focus. */
export const RevealSlot = ({ revealed, children }: { readonly revealed: boolean; readonly children: ReactNode }) => {
  const ref = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const slot = ref.current
    return () => {
      const before = slot?.previousElementSibling
      if (!(before instanceof HTMLElement) || !slot?.contains(document.activeElement)) return
      // After the commit, which may replace that control too.
      queueMicrotask(() => (before.querySelector("button") ?? before).focus())
    }
  }, [])
  return (
    <div ref={ref} className={cn("flex shrink-0", !revealed && [HOVER_REVEAL_CLASSES, IGNORES_POINTER_WHILE_HIDDEN])}>
      {children}
    </div>
  )
}
