import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"
import { computeBackoffDelay } from "../../shell/backend/backoff-delay.ts"
import { FIRING_WINDOW_MS, isInFiringWindow, startMs } from "./meeting-times.ts"

const CALENDAR_REFRESH_INTERVAL_MS = 5 * 60_000
const CALENDAR_RETRY_BASE_MS = 30_000

/** Decides when the reminders read the calendar: rarely, but always within the time window in which a card is due. */
export const makeCalendarReadPlan = () => {
  let lastRead: { readonly meetings: ReadonlyArray<CalendarMeeting>; readonly at: number } | null = null
  let changedAt = Number.NEGATIVE_INFINITY
  let failures = 0
  let retryAt = 0

  /** A retry that is further away than the longest backoff means that the clock was set back. */
  const retryIsPending = (now: number): boolean => retryAt > now && retryAt - now <= CALENDAR_REFRESH_INTERVAL_MS

  return {
    /** What the last successful read has returned. */
    knownMeetings: (): ReadonlyArray<CalendarMeeting> => lastRead?.meetings ?? [],
    isDue: (now: number, hasFired: (meeting: CalendarMeeting) => boolean): boolean => {
      if (lastRead === null) return !retryIsPending(now)
      const { at, meetings } = lastRead
      const awaitsFreshRead = (meeting: CalendarMeeting) =>
        !hasFired(meeting) && isInFiringWindow(startMs(meeting) - now) && at < startMs(meeting) - FIRING_WINDOW_MS
      if (meetings.some(awaitsFreshRead)) return true
      return !retryIsPending(now) && (now - at >= CALENDAR_REFRESH_INTERVAL_MS || at > now)
    },
    recordRead: (meetings: ReadonlyArray<CalendarMeeting>, at: number): void => {
      // A change during the read may be missing from its answer.
      lastRead = { meetings, at: changedAt < at ? at : Number.NEGATIVE_INFINITY }
      changedAt = Number.NEGATIVE_INFINITY
      failures = 0
      retryAt = 0
    },
    /** Makes a read due at the next tick. */
    invalidate: (now: number): void => {
      changedAt = now
      if (lastRead) lastRead = { ...lastRead, at: Number.NEGATIVE_INFINITY }
    },
    /** The first failure is retried at the next tick. */
    recordFailure: (now: number): void => {
      const delay =
        failures === 0 ? 0 : computeBackoffDelay(failures - 1, CALENDAR_RETRY_BASE_MS, CALENDAR_REFRESH_INTERVAL_MS)
      retryAt = now + delay
      failures++
    },
  }
}
