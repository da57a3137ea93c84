import { useEffect, useEffectEvent } from "react"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"

/** No event tells that a calendar was connected in another window, or in the browser beside the desktop app. */
const useRereadOnFocus = (enabled: boolean, reread: () => void): void => {
  const onFocus = useEffectEvent(reread)
  useEffect(() => {
    if (!enabled) return
    const listener = () => onFocus()
    window.addEventListener("focus", listener)
    return () => window.removeEventListener("focus", listener)
  }, [enabled])
}

/** The props of `OnYourCalendar` that come from the calendar. An unreadable connection is an error, not "unconnected". */
export const useCalendarFeed = () => {
  const { isConnected, isInitialLoading, refreshStatus, statusUnavailable } = useCalendarConnectionStatus()
  const { hasError, isLoading, meetings, refetch } = useUpcomingMeetings(isConnected)
  useRereadOnFocus(!isConnected && !isInitialLoading, refreshStatus)
  return {
    meetings,
    isCalendarConnected: isConnected,
    isLoading: isInitialLoading || isLoading,
    hasError: statusUnavailable || hasError,
    onRetry: statusUnavailable ? refreshStatus : refetch,
  }
}
