import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"

/** The props of `OnYourCalendar` that come from the calendar. An unreadable connection is an error, not "unconnected". */
export const useCalendarFeed = () => {
  const { isConnected, isInitialLoading, refreshStatus, statusUnavailable } = useCalendarConnectionStatus()
  const { hasError, isLoading, meetings, refetch } = useUpcomingMeetings(isConnected)
  return {
    meetings,
    isCalendarConnected: isConnected,
    isLoading: isInitialLoading || isLoading,
    hasError: statusUnavailable || hasError,
    onRetry: statusUnavailable ? refreshStatus : refetch,
  }
}
