import type { ComponentProps } from "react"
import { onFirstClick } from "#design-system/controls/on-first-click.ts"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import { CaptureLevelMeter } from "#web/desktop/level/capture-level-meter.tsx"
import { captureChipClasses } from "./capture-chip.tsx"
import type { CaptureControlProps } from "./capture-control-props.ts"
import {
  isListening,
  SEE_TRANSCRIPT_TEXT,
  shownCaptureAction,
  TRANSCRIPT_PENDING_TEXT,
} from "./capture-control-rules.ts"

const SEGMENT = "flex h-full items-center px-3"

interface SegmentProps extends ComponentProps<"button"> {
  readonly tooltip: string
  /** Null disables it. */
  readonly onPress: (() => void) | null
}

/** Disabled through ARIA only: it keeps the focus while a pause is in flight, and its tooltip says why it waits. */
const SegmentButton = ({ tooltip, onPress, className, ...props }: SegmentProps) => (
  <Tooltip>
    <TooltipTrigger
      type="button"
      aria-disabled={onPress === null}
      className={cn(
        SEGMENT,
        FOCUS_RING_INSET,
        onPress ? "transition-colors hover:bg-secondary" : "cursor-default text-muted-foreground",
        className,
      )}
      onClick={onFirstClick(() => onPress?.())}
      {...props}
    />
    <TooltipContent>{tooltip}</TooltipContent>
  </Tooltip>
)

const Meter = ({
  level,
  levelSource,
  onOpenTranscript,
  state,
  transcriptBound = true,
  transcriptOpen = false,
}: CaptureControlProps) => {
  const meter = <CaptureLevelMeter level={level} levelSource={levelSource} active={isListening(state)} />
  if (!onOpenTranscript) return <span className={SEGMENT}>{meter}</span>
  const text = transcriptBound ? SEE_TRANSCRIPT_TEXT : TRANSCRIPT_PENDING_TEXT
  return (
    <SegmentButton
      className="rounded-s-[inherit]"
      aria-label={text}
      tooltip={text}
      onPress={transcriptBound ? onOpenTranscript : null}
      {...(transcriptBound && { "aria-haspopup": "dialog", "aria-expanded": transcriptOpen })}
    >
      {meter}
    </SegmentButton>
  )
}

/** The meter, which opens the transcript, and the one action that fits the state. */
export const RedesignedCaptureControl = (props: CaptureControlProps) => {
  const { commands, state, variant } = props
  if (state === "neverStarted") return null
  const { command, isBusy, label, tooltip } = shownCaptureAction(state, props)
  return (
    <span data-capture-state={state} className={cn(captureChipClasses(variant), "rounded-full")}>
      <Meter {...props} />
      <span aria-hidden className="h-4 w-px bg-border" />
      <SegmentButton
        className="rounded-e-[inherit]"
        aria-busy={isBusy}
        tooltip={tooltip}
        onPress={command && commands[command]}
      >
        {label}
      </SegmentButton>
    </span>
  )
}
