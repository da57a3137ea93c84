import { DESKTOP_CALENDAR_MATCH_GRACE_MS } from "#contract/meetings/detected-meeting.ts"

/** Meetings may run over, so they count as in progress for this long after their scheduled end. */
export const LIVE_END_GRACE_MS = DESKTOP_CALENDAR_MATCH_GRACE_MS

/**
 * A reminder fires this long before its meeting's start, or later if the computer was asleep or offline then. From then
 * on a call can be joined from the card, so this also decides which call in a shared room the user's choice is for.
 */
export const FIRING_WINDOW_MS = 75_000

export const isInFiringWindow = (msUntilStart: number): boolean => msUntilStart > 0 && msUntilStart <= FIRING_WINDOW_MS

/** NaN for an invalid start time, so that every comparison with it is false. */
export const startMs = (meeting: { readonly startTime: string }): number => Date.parse(meeting.startTime)

/** When a meeting stops counting as in progress; null if its end time is invalid. */
export const liveEndMs = (meeting: { readonly endTime: string }): number | null => {
  const end = Date.parse(meeting.endTime)
  return Number.isNaN(end) ? null : end + LIVE_END_GRACE_MS
}
