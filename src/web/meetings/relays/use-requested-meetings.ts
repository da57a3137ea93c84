import { useAtom } from "@effect/atom-react"
import { useEffect } from "react"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { isStartRequested, requestedStartsAtom } from "#web/desktop/recording/requested-starts.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"
import type { CallInProgress } from "./use-calls-in-progress.ts"

/** The ids of the meetings that are transcribed as soon as the user joins. Forgets those that have been, or are over. */
export const useRequestedMeetings = (calls: ReadonlyArray<CallInProgress>): ReadonlyArray<string> => {
  const [requests, setRequests] = useAtom(requestedStartsAtom)
  const { ended } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  useEffect(() => {
    const settled = [
      ...calls.map(({ row, meeting }) => ({
        calendarEventId: meeting?.id ?? row.calendarEventId,
        threadId: row.threadId,
      })),
      ...ended.map(({ id }) => ({ calendarEventId: id, threadId: null })),
    ]
    const waiting = requests.filter((request) => !settled.some((meeting) => isStartRequested([request], meeting)))
    if (waiting.length < requests.length) setRequests(waiting)
  }, [calls, ended, requests, setRequests])
  return [...new Set(requests.flatMap(({ calendarEventId }) => calendarEventId ?? []))]
}
