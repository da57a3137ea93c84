import { type KeyboardEvent, type PointerEvent, useEffect, useEffectEvent, useRef, useState } from "react"
import { useFrameRequest } from "#web/base/layout/use-frame-request.ts"
import { SIDEBAR_CLICK_SLOP, sidebarWidthForKey } from "./sidebar-width-rules.ts"
import { useSidebarWidth } from "./use-sidebar-width.ts"

interface Dragging {
  readonly _tag: "Dragging"
  readonly pointerId: number
  readonly startX: number
  readonly startWidth: number
  /** Escape was pressed. The pointer is still down, but no longer changes the width. */
  readonly canceled: boolean
}

/** "Keyboard": the keys have changed the width, which is committed when the handle loses the focus. */
type SidebarResizeState = { readonly _tag: "Idle" } | { readonly _tag: "Keyboard" } | Dragging

const IDLE: SidebarResizeState = { _tag: "Idle" }

/**
 * The pointer soon leaves the thin handle, so the whole page gets the drag cursor, and Escape works wherever the focus
 * is.
 */
const usePageWhileDragging = (isDragging: boolean, onEscape: () => void): void => {
  const escape = useEffectEvent(onEscape)
  useEffect(() => {
    if (!isDragging) return
    const onKeyDown = ({ key }: globalThis.KeyboardEvent) => {
      if (key === "Escape") escape()
    }
    window.addEventListener("keydown", onKeyDown)
    Object.assign(document.body.style, { userSelect: "none", cursor: "col-resize" })
    return () => {
      window.removeEventListener("keydown", onKeyDown)
      Object.assign(document.body.style, { userSelect: "", cursor: "" })
    }
  }, [isDragging])
}

export const useSidebarResize = (enabled: boolean) => {
  const { width, maxWidth, isReclamping, ...widths } = useSidebarWidth()
  const [state, setState] = useState<SidebarResizeState>(IDLE)
  const lastX = useRef(0)
  const frame = useFrameRequest()
  const drag = state._tag === "Dragging" ? state : null
  const isDragging = drag !== null && !drag.canceled

  const dropGesture = (next: SidebarResizeState) => {
    frame.cancel()
    widths.restoreCommittedWidth()
    setState(next)
  }

  usePageWhileDragging(isDragging, () => drag && dropGesture({ ...drag, canceled: true }))

  const endSession = useEffectEvent(() => dropGesture(IDLE))
  useEffect(() => (enabled ? () => endSession() : undefined), [enabled])

  useEffect(() => {
    if (state._tag !== "Keyboard") return
    const discard = () => setState(IDLE)
    window.addEventListener("resize", discard)
    return () => window.removeEventListener("resize", discard)
  }, [state._tag])

  const finishDrag = (event: PointerEvent, endX: number) => {
    if (drag?.pointerId !== event.pointerId) return
    if (event.currentTarget.hasPointerCapture(drag.pointerId)) event.currentTarget.releasePointerCapture(drag.pointerId)
    if (drag.canceled || Math.abs(endX - drag.startX) < SIDEBAR_CLICK_SLOP) return dropGesture(IDLE)
    frame.cancel()
    const applied = widths.setWidth(drag.startWidth + endX - drag.startX)
    if (applied !== widths.committedWidth()) widths.commitWidth(applied)
    setState(IDLE)
  }

  const handleProps = {
    onPointerDown: ({ button, pointerId, clientX, currentTarget }: PointerEvent) => {
      if (button !== 0 || drag) return
      currentTarget.setPointerCapture(pointerId)
      lastX.current = clientX
      setState({ _tag: "Dragging", pointerId, startX: clientX, startWidth: width, canceled: false })
    },
    onPointerMove: ({ pointerId, clientX }: PointerEvent) => {
      if (drag?.pointerId !== pointerId || drag.canceled) return
      lastX.current = clientX
      frame.request(() => widths.setWidth(drag.startWidth + clientX - drag.startX))
    },
    onPointerUp: (event: PointerEvent) => finishDrag(event, event.clientX),
    // A `pointercancel` event has no position.
    onPointerCancel: (event: PointerEvent) => finishDrag(event, lastX.current),
    onDoubleClick: () => {
      widths.resetWidth()
      setState(IDLE)
    },
    onKeyDown: (event: KeyboardEvent) => {
      const wanted = drag ? null : sidebarWidthForKey(event, width)
      if (wanted === null) return
      event.preventDefault()
      if (widths.setWidth(wanted) !== width) setState({ _tag: "Keyboard" })
    },
    onBlur: () => {
      if (state._tag !== "Keyboard") return
      setState(IDLE)
      widths.commitWidth()
    },
  }

  return { width, maxWidth, isDragging, isReclamping, handleProps }
}
