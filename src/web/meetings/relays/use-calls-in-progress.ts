import { useMemo } from "react"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"
import { type InProgressMeetingRow, matchRowsToMeetings } from "../live/in-progress-rows.ts"
import { useInProgressMeetings } from "../live/use-in-progress-meetings.ts"

export interface CallInProgress {
  readonly row: InProgressMeetingRow
  /** Absent for a call that isn't on the calendar. */
  readonly meeting: MeetingInfo | undefined
}

export const useCallsInProgress = (): ReadonlyArray<CallInProgress> => {
  const rows = useInProgressMeetings()
  const { meetings } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  return useMemo(() => {
    const { matches } = matchRowsToMeetings(rows, meetings)
    return rows.map((row) => ({ row, meeting: matches.get(row.key) }))
  }, [rows, meetings])
}
