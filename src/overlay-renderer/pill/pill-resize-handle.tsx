import type { OverlayPillResizePayload, OverlayPillShowPayload } from "#contract/overlay/overlay.ts"
import { cn } from "#design-system/styles/cn.ts"
import { usePointerDeltas } from "./use-pointer-deltas.ts"

interface PillResizeHandleProps {
  readonly edge: OverlayPillShowPayload["resizeEdge"]
  readonly onResize: (delta: OverlayPillResizePayload) => void
}

export const PillResizeHandle = ({ edge, onResize }: PillResizeHandleProps) => {
  const pointer = usePointerDeltas(({ dx }) => {
    if (dx !== 0) onResize({ dx })
  })
  return (
    <div
      data-pill-control="resize"
      className={cn(
        "absolute inset-y-0 grid w-2 cursor-col-resize place-items-center",
        edge === "left" ? "left-0" : "right-0",
      )}
      onPointerDown={(event) => {
        event.preventDefault()
        pointer.start(event, event.currentTarget)
      }}
      {...pointer.handlers}
    >
      <span className="h-6 w-0.75 rounded-full bg-border opacity-0 transition-opacity group-hover/pill:opacity-100" />
    </div>
  )
}
