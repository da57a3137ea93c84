import type { ComponentProps } from "react"
import { REDESIGNED_PILL_ROW_HEIGHT } from "#contract/overlay/overlay-measures.ts"
import type { OverlayPillDragPayload, OverlayPillShowPayload } from "#contract/overlay/overlay.ts"
import { onFirstClick } from "#design-system/controls/on-first-click.ts"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { Waveform } from "#design-system/audio/waveform.tsx"
import { OVERLAY_ICONS } from "../overlay-icons.ts"
import { TAKES_NO_FOCUS } from "../takes-no-focus.ts"
import { markTooltip, pillAccessibleName, pillWaveformActive, primaryControlFor } from "./pill-rules.ts"
import { PILL_SURFACE } from "./pill-surface.ts"
import { useDeferredClick } from "./use-deferred-click.ts"
import { usePillDrag } from "./use-pill-drag.ts"

export interface RowPillProps {
  readonly payload: OverlayPillShowPayload
  readonly level: number
  readonly speaker: string | null
  readonly onExpand: () => void
  readonly onPrimaryAction: () => void
  readonly onTogglePanel: () => void
  readonly onOpenTranscript: () => void
  readonly onPillDrag: (delta: OverlayPillDragPayload) => void
}

const STARTS_NO_DRAG = '[data-pill-control="primary"], [data-pill-control="toggle-panel"]'

/** Its clickable area extends into the gaps beside it, so that a small icon is still easy to hit. */
const RowControl = ({ className, ...props }: ComponentProps<"button">) => (
  <button
    type="button"
    className={cn(
      "relative flex h-7 shrink-0 items-center rounded type-button whitespace-nowrap",
      "before:absolute before:inset-y-0 before:-inset-x-1.5 before:rounded before:transition-colors enabled:hover:before:bg-secondary",
      "disabled:cursor-not-allowed disabled:text-muted-foreground",
      FOCUS_RING,
      className,
    )}
    {...TAKES_NO_FOCUS}
    {...props}
  />
)

const Divider = ({ className }: { readonly className: string }) => (
  <span className={cn("h-4 w-px shrink-0 bg-border", className)} />
)

/** The pill as one row: logo, waveform, the call's one control, and the caret of the call panel. */
export const RedesignedFloatingCallPill = (props: RowPillProps) => {
  const { level, onExpand, onOpenTranscript, onPillDrag, onPrimaryAction, onTogglePanel, payload, speaker } = props
  const { panelOpen, resizeEdge } = payload
  const drag = usePillDrag(onPillDrag, STARTS_NO_DRAG)
  const markClick = useDeferredClick(onTogglePanel)
  const primary = primaryControlFor(payload)

  return (
    <div
      className={cn(PILL_SURFACE, "flex w-fit items-center pr-5 pl-3", resizeEdge === "left" && "ml-auto")}
      style={{ height: REDESIGNED_PILL_ROW_HEIGHT }}
      {...drag.handlers}
    >
      <RowControl
        data-pill-control="expand"
        className="mr-3 before:hidden"
        aria-label={pillAccessibleName(payload)}
        title={markTooltip(speaker)}
        onClick={drag.unlessDragged(markClick.start)}
        onDoubleClick={() => {
          markClick.cancel()
          onExpand()
        }}
      >
        <OrvoLogo label="Orvo" />
      </RowControl>
      <RowControl
        data-pill-control="bars"
        className="mr-2"
        aria-label="See the live transcript"
        title="See the live transcript"
        onClick={drag.unlessDragged(onOpenTranscript)}
      >
        <Waveform
          level={level}
          active={pillWaveformActive(payload)}
          restHeight={10}
          className="gap-1"
          barClassName="w-0.75"
        />
      </RowControl>
      <Divider className="mr-3" />
      <RowControl
        data-pill-control="primary"
        className="mr-4"
        aria-label={primary.label}
        title={primary.tooltip}
        aria-busy={primary.busy}
        disabled={primary.busy}
        onClick={onFirstClick(onPrimaryAction)}
      >
        {primary.label}
      </RowControl>
      <Divider className="mr-4" />
      <RowControl
        data-pill-control="toggle-panel"
        aria-label={panelOpen ? "Collapse the panel" : "Expand the panel"}
        title={panelOpen ? "Collapse" : "Expand"}
        aria-expanded={panelOpen}
        onClick={onTogglePanel}
      >
        <Icon icon={panelOpen ? OVERLAY_ICONS.caretUp : OVERLAY_ICONS.caretDown} />
      </RowControl>
    </div>
  )
}
