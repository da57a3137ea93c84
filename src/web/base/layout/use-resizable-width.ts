import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react"
import {
  clampWidth,
  growthFor,
  type ResizeEdge,
  widthBounds,
  widthForKey,
  type WidthLimits,
} from "./resizable-width-rules.ts"
import { useFrameRequest } from "./use-frame-request.ts"
import { usePersistedNumber } from "./use-persisted-value.ts"

const ADJUSTING_HOLD_MS = 120

export interface ResizableWidthOptions extends WidthLimits {
  readonly storageKey: string
  readonly containerRef: RefObject<HTMLElement | null>
  readonly edge: ResizeEdge
}

interface Drag {
  readonly pointerId: number
  readonly startX: number
  readonly startWidth: number
}

export const subscribeToResize = (onResize: () => void): (() => void) => {
  window.addEventListener("resize", onResize)
  return () => window.removeEventListener("resize", onResize)
}

/** Null for a panel that isn't laid out, or is hidden. */
const measure = (container: HTMLElement | null): number | null => container?.getBoundingClientRect().width || null

/** True for a moment after each `hold()`, so that a run of key presses counts as one adjustment. */
const useHeldFlag = () => {
  const [isHeld, setHeld] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const hold = () => {
    setHeld(true)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setHeld(false), ADJUSTING_HOLD_MS)
  }
  return [isHeld, hold] as const
}

/** The width of a side panel, which the user can change by pointer or keyboard. It is stored in the browser. */
export const useResizableWidth = ({ storageKey, containerRef, edge, ...limits }: ResizableWidthOptions) => {
  const windowWidth = useSyncExternalStore(subscribeToResize, () => window.innerWidth)
  const bounds = widthBounds(limits, windowWidth)
  const stored = usePersistedNumber(storageKey, { defaultValue: null })
  const [liveWidth, setLiveWidth] = useState<number | null>(null)
  const [measured, setMeasured] = useState<number | null>(null)
  const [isKeyAdjusting, holdKeyAdjusting] = useHeldFlag()
  const drag = useRef<Drag | null>(null)
  const frame = useFrameRequest()

  const chosen = liveWidth ?? stored.value
  const width = chosen === null ? null : clampWidth(chosen, bounds)
  const displayedWidth = width ?? clampWidth(measured ?? limits.minWidth, bounds)

  useLayoutEffect(() => {
    if (width === null) setMeasured(measure(containerRef.current))
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- the last two change the available width
  }, [width, containerRef, windowWidth, limits.reserveWidth])

  const widthOnScreen = () => clampWidth(measure(containerRef.current) ?? stored.value ?? limits.minWidth, bounds)
  const dragOf = ({ pointerId }: PointerEvent) => (drag.current?.pointerId === pointerId ? drag.current : null)
  const widthAt = ({ startX, startWidth }: Drag, x: number) =>
    clampWidth(startWidth + growthFor(edge, x - startX), bounds)

  const endDrag = () => {
    drag.current = null
    frame.cancel()
    setLiveWidth(null)
  }

  const abandonDrag = (event: PointerEvent) => {
    if (dragOf(event)) endDrag()
  }

  const handleProps = {
    onPointerDown: (event: PointerEvent) => {
      if (event.button !== 0 || drag.current) return
      event.currentTarget.setPointerCapture(event.pointerId)
      drag.current = { pointerId: event.pointerId, startX: event.clientX, startWidth: widthOnScreen() }
      setLiveWidth(drag.current.startWidth)
    },
    onPointerMove: (event: PointerEvent) => {
      const running = dragOf(event)
      if (running) frame.request(() => setLiveWidth(widthAt(running, event.clientX)))
    },
    onPointerUp: (event: PointerEvent) => {
      const running = dragOf(event)
      if (!running) return
      endDrag()
      event.currentTarget.releasePointerCapture(event.pointerId)
      const finalWidth = widthAt(running, event.clientX)
      if (finalWidth !== running.startWidth) stored.set(finalWidth)
    },
    onPointerCancel: abandonDrag,
    onLostPointerCapture: abandonDrag,
    onKeyDown: (event: KeyboardEvent) => {
      if (drag.current || event.ctrlKey || event.metaKey || event.altKey) return
      const current = width ?? widthOnScreen()
      const wanted = widthForKey(event, current, edge, bounds)
      if (wanted === null) return
      event.preventDefault()
      if (wanted === current) return
      stored.set(wanted)
      holdKeyAdjusting()
    },
    onUnmount: endDrag,
  }

  const isDragging = liveWidth !== null
  return {
    width,
    displayedWidth,
    maxWidth: bounds.max,
    isDragging,
    isAdjusting: isDragging || isKeyAdjusting,
    handleProps,
  }
}
