import { useMemo } from "react"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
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
  const now = useClock(rows.length > 0).getTime()
  const { ended, meetings } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  return useMemo(() => {
    // A meeting's call may run over its end.
    const { matches } = matchRowsToMeetings(rows, [...ended, ...meetings], now)
    return rows.map((row) => ({ row, meeting: matches.get(row.key) }))
  }, [rows, ended, meetings, now])
}
