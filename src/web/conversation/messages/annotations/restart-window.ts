import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useUpcomingMeetings } from "#web/meetings/calendar/use-upcoming-meetings.ts"

export const RESTART_BLOCK_WINDOW_MS = 15 * 60_000

type Meeting = Pick<CalendarMeeting, "availability" | "endTime" | "participants" | "startTime">

const needsTheUser = ({ availability, participants }: Meeting): boolean =>
  availability !== "free" &&
  participants.some(({ resource, self }) => !self && !resource) &&
  !participants.some(({ responseStatus, self }) => self && responseStatus === "declined")

/** No meeting with other people runs at `from` (in ms), or starts soon after. */
export const isRestartWindowFree = (from: number, meetings: ReadonlyArray<Meeting>): boolean =>
  !meetings.some(
    (meeting) =>
      Date.parse(meeting.startTime) <= from + RESTART_BLOCK_WINDOW_MS &&
      Date.parse(meeting.endTime) > from &&
      needsTheUser(meeting),
  )

/** Whether the user has time for a restart. The thread's own meeting doesn't count, and an unknown calendar isn't free. */
export const useRestartWindowFree = (postedAt: string | undefined, calendarEventId: string | null): boolean => {
  const now = useClock().getTime()
  const { isConnected, isInitialLoading, statusUnavailable } = useCalendarConnectionStatus()
  const { hasError, isLoading, meetings } = useUpcomingMeetings(isConnected)
  if (isInitialLoading || statusUnavailable) return false
  if (!isConnected) return true
  if (isLoading || (hasError && meetings.length === 0)) return false
  const others = meetings.filter(({ id }) => id !== calendarEventId)
  return isRestartWindowFree(Math.max(now, Date.parse(postedAt ?? "") || now), others)
}
