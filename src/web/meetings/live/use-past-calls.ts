import { useCallback } from "react"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"
import { attendedCallOf, latestEndOf } from "./call-ends.ts"
import { hasCallEndedMeeting } from "./meeting-state.ts"
import { useCallEnds } from "./use-call-ends.ts"

export interface PastCalls {
  /** The meeting's call has ended, although the calendar may still have it running. */
  readonly isCallOver: (meeting: MeetingInfo) => boolean
  /** The user had its call recorded by a desktop app, not by a bot. True also until that is known. */
  readonly isLeftToDesktop: (meeting: MeetingInfo) => boolean
}

export const usePastCalls = (): PastCalls => {
  const { meetings } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  const { ends, isLoading } = useCallEnds(meetings)
  const endOf = useCallback(
    (meeting: MeetingInfo) => latestEndOf(meeting, ends, [meeting, ...meetings.filter(({ id }) => id !== meeting.id)]),
    [ends, meetings],
  )
  return {
    isCallOver: useCallback(
      (meeting) => {
        const end = endOf(meeting)
        return end !== null && hasCallEndedMeeting(attendedCallOf(end), Date.parse(meeting.startTime))
      },
      [endOf],
    ),
    isLeftToDesktop: useCallback((meeting) => isLoading || endOf(meeting)?.source === "desktop", [endOf, isLoading]),
  }
}
