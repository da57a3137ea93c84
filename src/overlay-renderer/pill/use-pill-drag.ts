import { type PointerEvent, useRef } from "react"
import type { OverlayPillDragPayload } from "#contract/overlay/overlay.ts"
import { usePointerDeltas } from "./use-pointer-deltas.ts"

const DRAG_THRESHOLD_MANHATTAN_PX = 4

/**
 * The window follows the pointer from the first pixel; the threshold only decides whether the press was a click too.
 * `exempt` is a selector for the controls on which no drag starts.
 */
export const usePillDrag = (onDrag: (delta: OverlayPillDragPayload) => void, exempt: string) => {
  const travel = useRef(0)
  const pointer = usePointerDeltas((delta) => {
    travel.current += Math.abs(delta.dx) + Math.abs(delta.dy)
    onDrag(delta)
  })

  const onPointerDown = (event: PointerEvent) => {
    event.preventDefault()
    const pressed = event.target instanceof Element ? event.target : event.currentTarget
    if (event.button !== 0 || pressed.closest(exempt)) return
    travel.current = 0
    pointer.start(event, pressed.closest("button") ?? event.currentTarget)
  }

  /** Makes a click handler that ignores the click at the end of a drag. */
  const unlessDragged = (onClick: () => void) => () => {
    const wasDragged = travel.current > DRAG_THRESHOLD_MANHATTAN_PX
    travel.current = 0
    if (!wasDragged) onClick()
  }

  return { handlers: { ...pointer.handlers, onPointerDown }, unlessDragged }
}
