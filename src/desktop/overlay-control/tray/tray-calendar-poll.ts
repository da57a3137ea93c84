import { Effect } from "effect"
import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { readCalendarMeetings } from "../calendar-meetings.ts"
import { LIVE_END_GRACE_MS } from "../call-cards/meeting-times.ts"
import { makeSessionFencedPoll, type SessionFencedPoll, type SessionPollDeps } from "../session-fenced-poll.ts"
import { localMidnight } from "./scheduled-meetings.ts"

export const TRAY_CALENDAR_POLL_INTERVAL_MS = 5 * 60_000

export interface TrayCalendarPollDeps extends SessionPollDeps {
  readonly apiClient: Pick<ApiClient, "getCalendarMeetings">
  readonly onMeetings: (meetings: ReadonlyArray<CalendarMeeting>) => void
  readonly now: () => number
  readonly pollIntervalMs?: number
}

/** Reads the meetings that the tray can show: from those that may be running over until the end of tomorrow. */
export const makeTrayCalendarPoll = (deps: TrayCalendarPollDeps): SessionFencedPoll =>
  makeSessionFencedPoll({
    ...deps,
    intervalMs: deps.pollIntervalMs ?? TRAY_CALENDAR_POLL_INTERVAL_MS,
    immediate: true,
    poll: Effect.fnUntraced(
      function* (fence) {
        const now = deps.now()
        const range = { start: new Date(now - LIVE_END_GRACE_MS), end: new Date(localMidnight(new Date(now), 2)) }
        const { meetings } = yield* readCalendarMeetings(deps.apiClient, range)
        if (fence.isCurrent()) deps.onMeetings(meetings)
      },
      Effect.catch((error) =>
        Effect.logWarning("TrayCalendarPoll: calendar read failed, will retry").pipe(Effect.annotateLogs({ error })),
      ),
    ),
  })
