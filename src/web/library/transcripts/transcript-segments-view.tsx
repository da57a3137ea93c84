import { memo } from "react"
import { SpeakerLine } from "./speaker-line.tsx"
import { segmentTimeLabel, type TranscriptSegment } from "./transcript-segment.ts"

const STAGGER_SECONDS = 0.03
const MAX_DELAY_SECONDS = 0.3
/** A longer transcript appears at once: thousands of animations would hold up its first frames. */
const ANIMATED_UP_TO = 200
/** So would their layout. The browser skips rows that are out of sight, but still finds and copies their text. */
const LAID_OUT_IN_VIEW = "[contain-intrinsic-size:auto_2.5rem] [content-visibility:auto]"

interface RowProps extends TranscriptSegment {
  readonly continues: boolean
  readonly sessionStartedAt: string | null
  readonly delaySeconds: number | null
}

const SegmentRow = memo(function SegmentRow({ delaySeconds, sessionStartedAt, startTime, ...line }: RowProps) {
  return (
    <SpeakerLine
      {...line}
      time={segmentTimeLabel({ startTime }, sessionStartedAt)}
      className={delaySeconds === null ? LAID_OUT_IN_VIEW : "animate-fade-rise"}
      style={delaySeconds === null ? undefined : { animationDelay: `${delaySeconds}s` }}
    />
  )
})

export interface TranscriptSegmentsViewProps {
  readonly segments: ReadonlyArray<TranscriptSegment>
  /** When set, the rows show the time of day instead of the time into the recording. */
  readonly sessionStartedAt?: string | null | undefined
}

export const TranscriptSegmentsView = ({ segments, sessionStartedAt = null }: TranscriptSegmentsViewProps) => (
  <div>
    {segments.map(({ speaker, startTime, text }, index) => (
      <SegmentRow
        // oxlint-disable-next-line react/no-array-index-key -- segments have no ids, and are only ever appended
        key={index}
        speaker={speaker}
        startTime={startTime}
        text={text}
        continues={speaker === segments[index - 1]?.speaker}
        sessionStartedAt={sessionStartedAt}
        delaySeconds={segments.length > ANIMATED_UP_TO ? null : Math.min(index * STAGGER_SECONDS, MAX_DELAY_SECONDS)}
      />
    ))}
  </div>
)
