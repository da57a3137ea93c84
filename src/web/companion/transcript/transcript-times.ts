import { formatCueTime } from "#web/library/transcripts/clock-time.ts"
import { localClockTime } from "../clock-time.ts"
import { parseTimestampMs } from "../session/thread-call-session.ts"

interface Timed {
  readonly timestamp: string
  readonly spokenStartRelative?: number | null | undefined
}

/** How far into the call the row was spoken. */
export const spokenStartSeconds = (row: Timed, sessionStartedAt: string | null): number | null => {
  const [start, at] = [parseTimestampMs(sessionStartedAt), parseTimestampMs(row.timestamp)]
  return row.spokenStartRelative ?? (start === null || at === null ? null : (at - start) / 1000)
}

/** The timestamp is only the fallback: it says when the words were recognised, and moves with each update. */
export const spokenAtMs = (
  { spokenStartRelative, timestamp }: Timed,
  sessionStartedAt: string | null,
): number | null => {
  const start = parseTimestampMs(sessionStartedAt)
  return start !== null && typeof spokenStartRelative === "number"
    ? start + spokenStartRelative * 1000
    : parseTimestampMs(timestamp)
}

export const spokenClockTime = (row: Timed, sessionStartedAt: string | null): string =>
  localClockTime(spokenAtMs(row, sessionStartedAt) ?? NaN)

export const transcriptRowTimeLabel = (
  row: Timed,
  sessionStartedAt: string | null,
): { readonly primary: string; readonly title?: string } => {
  const clockTime = spokenClockTime(row, sessionStartedAt)
  const seconds = spokenStartSeconds(row, sessionStartedAt)
  if (seconds === null) return { primary: clockTime }
  const offset = formatCueTime(seconds)
  return clockTime === "" ? { primary: offset } : { primary: clockTime, title: `${offset} in` }
}
