import {
  PILL_GAP_PX,
  PILL_PADDING_Y_PX,
  PILL_ROW_HEIGHT,
  presentationForWidth,
} from "#contract/overlay/overlay-measures.ts"
import type {
  OverlayPillDragPayload,
  OverlayPillResizePayload,
  OverlayPillShowPayload,
} from "#contract/overlay/overlay.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { PromptKind } from "#contract/overlay/quick-prompt.ts"
import { cn } from "#design-system/styles/cn.ts"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import { Waveform } from "#design-system/audio/waveform.tsx"
import { OVERLAY_ICONS } from "../overlay-icons.ts"
import { PROMPT_ICON, PROMPT_LABEL } from "../quick-prompts.ts"
import { PILL_LABEL, PillControl } from "./pill-control.tsx"
import { PillResizeHandle } from "./pill-resize-handle.tsx"
import { pillAccessibleName, pillWaveformActive, pillWaveformLevel } from "./pill-rules.ts"
import { PILL_SURFACE } from "./pill-surface.ts"
import { usePillDrag } from "./use-pill-drag.ts"

export interface VerticalPillProps {
  readonly payload: OverlayPillShowPayload
  readonly level: number
  readonly width: number
  readonly speaker: string | null
  readonly onExpand: () => void
  readonly onStop: () => void
  readonly onPrompt: (prompt: PromptKind) => void
  readonly onPillDrag: (delta: OverlayPillDragPayload) => void
  /** Without it the pill has no resize grip. */
  readonly onPillResize?: ((delta: OverlayPillResizePayload) => void) | undefined
}

const PROMPT_ROW_ORDER: ReadonlyArray<PromptKind> = ["coaching", "recap"]

/** Clicks go through such a row to the button beneath it. */
const PASSIVE_ROW = "pointer-events-none flex items-center gap-2"

/** The pill as a column as wide as its window; its rows get labels once there is room for them. */
export const VerticalPill = (props: VerticalPillProps) => {
  const { level, onExpand, onPillDrag, onPillResize, onPrompt, onStop, payload, speaker, width } = props
  const { promptInFlight, resizeEdge, stopping } = payload
  const drag = usePillDrag(onPillDrag, "[data-pill-control]")
  const presentation = presentationForWidth(width)
  const expanded = presentation === "expanded"
  const rowHeight = PILL_ROW_HEIGHT[presentation]

  return (
    <div
      className={cn(PILL_SURFACE, "group/pill relative flex flex-col", expanded ? "pr-3 pl-4" : "items-center px-1")}
      style={{ width, gap: PILL_GAP_PX, paddingBlock: PILL_PADDING_Y_PX }}
      {...drag.handlers}
    >
      <button
        type="button"
        aria-label={pillAccessibleName(payload)}
        className={cn("absolute inset-0 rounded-[inherit]", FOCUS_RING_INSET)}
        onClick={drag.unlessDragged(onExpand)}
      />
      <div className={PASSIVE_ROW} style={{ height: rowHeight.avatar }}>
        <OrvoLogo label="Orvo" />
        {expanded && <span className={cn(PILL_LABEL, "text-sm/none font-semibold")}>{PRODUCT_NAME}</span>}
      </div>
      <div className={PASSIVE_ROW} style={{ height: rowHeight.waveform }}>
        <Waveform
          level={pillWaveformLevel(payload, level)}
          active={pillWaveformActive(payload)}
          frozen={stopping}
          className="w-6 shrink-0 justify-center"
        />
        {expanded && speaker && <span className={cn(PILL_LABEL, "text-muted-foreground")}>{speaker}</span>}
      </div>
      {PROMPT_ROW_ORDER.map((prompt) => (
        <PillControl
          key={prompt}
          name={prompt}
          treatment="prompt"
          presentation={presentation}
          label={PROMPT_LABEL[prompt]}
          icon={PROMPT_ICON[prompt]}
          busy={promptInFlight === prompt}
          disabled={promptInFlight !== null}
          onClick={() => onPrompt(prompt)}
        />
      ))}
      <PillControl
        name="stop"
        treatment="stop"
        presentation={presentation}
        label={stopping ? "Stopping…" : "Stop transcribing"}
        icon={OVERLAY_ICONS.stop}
        busy={stopping}
        disabled={stopping}
        onClick={onStop}
      />
      {onPillResize && <PillResizeHandle edge={resizeEdge} onResize={onPillResize} />}
    </div>
  )
}
