import { useMemo } from "react"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { useMeetingActions } from "#web/meetings/actions/meeting-actions-context.tsx"
import type { CalendarListInputs } from "#web/meetings/list/calendar-events-list.tsx"
import { callsByMeeting } from "#web/meetings/live/call-matching.ts"
import { toInProgressRowView } from "#web/meetings/live/in-progress-rows.ts"
import { useInProgressMeetings } from "#web/meetings/live/use-in-progress-meetings.ts"

/** The calls in progress, in the rows of their meetings. Of a series on one link, only the occurrence that runs is live. */
export const useCapturedMeetingRows = (
  meetings: ReadonlyArray<CalendarMeeting>,
): Pick<CalendarListInputs, "onActivateCapturedMeeting" | "renderCaptureIndicator"> => {
  const calls = useInProgressMeetings()
  const { onOpenInProgressThread, renderCaptureIndicator } = useMeetingActions()
  const matches = useMemo(() => callsByMeeting(calls, meetings), [calls, meetings])
  const rowOf = ({ id }: CalendarMeeting) => {
    const match = matches.get(id)
    return match && toInProgressRowView(match.call, match.meeting)
  }
  return {
    renderCaptureIndicator: (meeting) => {
      const row = rowOf(meeting)
      return row && renderCaptureIndicator?.(row, { variant: "calendarRow" })
    },
    onActivateCapturedMeeting: (meeting) => {
      const row = rowOf(meeting)
      if (row) onOpenInProgressThread({ meeting, threadId: row.liveThreadId, sessionId: row.liveSessionId })
    },
  }
}
