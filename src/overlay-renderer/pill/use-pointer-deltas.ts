import { type PointerEvent, useRef } from "react"
import type { OverlayPillDragPayload } from "#contract/overlay/overlay.ts"

interface Grip {
  readonly holder: Element
  readonly x: number
  readonly y: number
}

/** Reports the moves of a pressed pointer, in screen coordinates because the window moves with the pointer. */
export const usePointerDeltas = (onDelta: (delta: OverlayPillDragPayload) => void) => {
  const grip = useRef<Grip>(null)

  /** Captures the pointer, so that `holder` also gets the moves outside the window, and the click at the end. */
  const start = ({ pointerId, screenX, screenY }: PointerEvent, holder: Element) => {
    grip.current = { holder, x: screenX, y: screenY }
    holder.setPointerCapture(pointerId)
  }

  const stop = ({ pointerId }: PointerEvent) => {
    const holder = grip.current?.holder
    grip.current = null
    if (holder?.hasPointerCapture(pointerId)) holder.releasePointerCapture(pointerId)
  }

  const onPointerMove = (event: PointerEvent) => {
    if (!grip.current) return
    // The pointer was released over another window.
    if (event.buttons === 0) return stop(event)
    const delta = { dx: event.screenX - grip.current.x, dy: event.screenY - grip.current.y }
    grip.current = { ...grip.current, x: event.screenX, y: event.screenY }
    if (delta.dx !== 0 || delta.dy !== 0) onDelta(delta)
  }

  return { start, handlers: { onPointerMove, onPointerUp: stop, onPointerCancel: stop } }
}
