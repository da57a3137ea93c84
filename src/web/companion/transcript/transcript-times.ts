import { formatCueTime } from "#web/library/transcripts/clock-time.ts"
import { localClockTime } from "../clock-time.ts"

interface Timed {
  readonly timestamp: string
  readonly spokenStartRelative?: number | null | undefined
}

const epochMs = (time: string | null): number | null => {
  const ms = Date.parse(time ?? "")
  return Number.isNaN(ms) ? null : ms
}

/** How far into the call the row was spoken. */
export const spokenStartSeconds = (row: Timed, sessionStartedAt: string | null): number | null => {
  const [start, at] = [epochMs(sessionStartedAt), epochMs(row.timestamp)]
  return row.spokenStartRelative ?? (start === null || at === null ? null : (at - start) / 1000)
}

/** The timestamp is only the fallback: it says when the words were recognised, and moves with each update. */
export const spokenAtMs = (
  { spokenStartRelative, timestamp }: Timed,
  sessionStartedAt: string | null,
): number | null => {
  const start = epochMs(sessionStartedAt)
  return start !== null && typeof spokenStartRelative === "number"
    ? start + spokenStartRelative * 1000
    : epochMs(timestamp)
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
