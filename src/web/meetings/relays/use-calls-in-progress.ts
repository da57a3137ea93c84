import { useMemo, useState } from "react"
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
  const { meetings } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  // The calendar stops listing a meeting at its end, but its call may run over.
  const [kept, keep] = useState<ReadonlyArray<MeetingInfo>>([])

  const calls = useMemo(() => {
    const listed = new Set(meetings.map(({ id }) => id))
    const { matches } = matchRowsToMeetings(rows, [...kept.filter(({ id }) => !listed.has(id)), ...meetings], now)
    return rows.map((row) => ({ row, meeting: matches.get(row.key) }))
  }, [rows, meetings, kept, now])
  const current = calls.flatMap(({ meeting }) => meeting ?? [])
  if (current.length !== kept.length || current.some((meeting, index) => meeting !== kept[index])) keep(current)
  return calls
}
