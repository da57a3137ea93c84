import { localTimeFormatter } from "#web/base/local-time-formatter.ts"
import { formatCueTime, secondsOfClockTime } from "./clock-time.ts"
import type { TranscriptEntry } from "./timestamped-transcript.ts"

export interface TranscriptSegment {
  /** Null for a marker, such as "Recording paused". */
  readonly speaker: string | null
  /** Seconds from the start of the recording. */
  readonly startTime: number
  readonly text: string
}

export interface TimeLabel {
  readonly primary: string
  readonly title?: string
}

const CLOCK_TIME = /^\d{2}:\d{2}:\d{2}$/
const formatWallClock = localTimeFormatter(undefined, { hour: "2-digit", minute: "2-digit" })

/** Null when there are no entries, or one of them lacks a speaker or a time. */
export const toTranscriptSegments = (
  entries: ReadonlyArray<TranscriptEntry>,
): ReadonlyArray<TranscriptSegment> | null => {
  const segments = entries.flatMap(({ speaker, text, timestamp }) =>
    speaker && CLOCK_TIME.test(timestamp) ? { speaker, startTime: secondsOfClockTime(timestamp), text } : [],
  )
  return segments.length > 0 && segments.length === entries.length ? segments : null
}

/** The time of day when the session's start is known, else the time into the recording. */
export const segmentTimeLabel = (
  { startTime }: Pick<TranscriptSegment, "startTime">,
  sessionStartedAt: string | null,
): TimeLabel => {
  const spokenAt = new Date(Date.parse(sessionStartedAt ?? "") + Math.max(0, startTime) * 1000)
  const cueTime = formatCueTime(startTime)
  return Number.isNaN(spokenAt.getTime())
    ? { primary: cueTime }
    : { primary: formatWallClock(spokenAt), title: `${cueTime} in` }
}
