import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"
import { attendedCallOf, latestEndOf } from "./call-ends.ts"
import { hasCallEndedMeeting } from "./meeting-state.ts"
import { useCallEnds } from "./use-call-ends.ts"

/** Tells of a meeting whether its call has ended, although the calendar may still have it running. */
export const useIsCallOver = (): ((meeting: MeetingInfo) => boolean) => {
  const ends = useCallEnds()
  const { meetings } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  return (meeting) => {
    const end = latestEndOf(meeting, ends, [meeting, ...meetings.filter(({ id }) => id !== meeting.id)])
    return end !== null && hasCallEndedMeeting(attendedCallOf(end), Date.parse(meeting.startTime))
  }
}
