import { DESKTOP_CALENDAR_MATCH_GRACE_MS } from "#contract/meetings/detected-meeting.ts"

/** Meetings run over: one counts as going on for this long after its scheduled end. */
export const LIVE_END_GRACE_MS = DESKTOP_CALENDAR_MATCH_GRACE_MS

/** A reminder fires no later than this before its meeting's start, and no earlier than `FIRING_WINDOW_MAX_MS`. */
export const FIRING_WINDOW_MIN_MS = 45_000
export const FIRING_WINDOW_MAX_MS = 75_000

export const isInFiringWindow = (msUntilStart: number): boolean =>
  msUntilStart >= FIRING_WINDOW_MIN_MS && msUntilStart <= FIRING_WINDOW_MAX_MS

/** NaN for a start that can't be read, so that every comparison with it is false. */
export const startMs = (meeting: { readonly startTime: string }): number => Date.parse(meeting.startTime)

/** When a meeting stops counting as going on; null when its end can't be read. */
export const liveEndMs = (meeting: { readonly endTime: string }): number | null => {
  const end = Date.parse(meeting.endTime)
  return Number.isNaN(end) ? null : end + LIVE_END_GRACE_MS
}
