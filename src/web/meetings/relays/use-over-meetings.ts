import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"
import { usePastCalls } from "../live/use-past-calls.ts"

/** The ids of the meetings whose calls have ended, also after the calendar has stopped listing them. */
export const useOverMeetings = (): ReadonlyArray<string> => {
  const { ended, meetings } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  const pastCallOf = usePastCalls()
  return [...ended, ...meetings].filter((meeting) => pastCallOf(meeting) === "over").map(({ id }) => id)
}
