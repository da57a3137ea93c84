import { useAtomValue } from "@effect/atom-react"
import { useEffect, useMemo, useRef, useState } from "react"
import { useCurrentUserId } from "#web/account/current-user.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useNotetakerAvailability } from "#web/desktop/recording/use-notetaker-availability.ts"
import { callBotSessionsAtom } from "#web/meetings/bots/call-bot-sessions.ts"
import { useUpcomingMeetings } from "#web/meetings/calendar/use-upcoming-meetings.ts"
import { useCallEnds } from "#web/meetings/live/use-call-ends.ts"
import { useInProgressMeetings } from "#web/meetings/live/use-in-progress-meetings.ts"
import { useMeetingCallPreferences } from "#web/meetings/preferences/use-meeting-call-preferences.ts"
import type { CallRow } from "./call-row.ts"
import { callRowsOf } from "./call-rows.ts"

export const UNKNOWN_STATE_RETRY_MS = 300_000

type Meetings = ReadonlyArray<CalendarMeeting>
type Rows = ReadonlyMap<string, CallRow>

const isSameList = (one: Meetings, other: Meetings): boolean =>
  one.length === other.length && one.every((meeting, index) => meeting === other[index])

/** A meeting that was added since the preferences were read has none. They are read again once per interval for it. */
const useUnknownStateRetry = (rows: Rows, now: Date, preferences: ReturnType<typeof useMeetingCallPreferences>) => {
  const askedIn = useRef(new Map<string, number>())
  const { getPreference, ready, refresh } = preferences
  useEffect(() => {
    if (!ready) return
    const interval = Math.floor(now.getTime() / UNKNOWN_STATE_RETRY_MS)
    const due = [...rows.values()].filter(
      ({ meeting, state }) =>
        state.kind === "unknown" && getPreference(meeting) === null && askedIn.current.get(meeting.id) !== interval,
    )
    for (const { meeting } of due) askedIn.current.set(meeting.id, interval)
    if (due.length > 0) refresh()
  }, [rows, now, getPreference, ready, refresh])
}

/** What is happening with each meeting now, by its id and in the order of their start. */
export const useCallRows = (meetings: Meetings, now: Date): Rows => {
  const [kept, keep] = useState<Meetings>([])
  const { ended } = useUpcomingMeetings(useCalendarConnectionStatus().isConnected)
  const callsInProgress = useInProgressMeetings()
  const sessions = useAtomValue(callBotSessionsAtom)
  const { ends } = useCallEnds(meetings, ended)
  const { capturePaused } = useNotetakerAvailability()
  const hasMeetings = meetings.length > 0 || ended.length > 0
  const preferences = useMeetingCallPreferences({ enabled: hasMeetings, userId: useCurrentUserId() })
  const { getPreference: preferenceOf } = preferences

  const rows = useMemo(() => {
    const unlisted = [...kept, ...ended.filter(({ id }) => !kept.some((meeting) => meeting.id === id))]
    return callRowsOf({ meetings, kept: unlisted, now, callsInProgress, sessions, ends, capturePaused, preferenceOf })
  }, [meetings, kept, ended, now, callsInProgress, sessions, ends, capturePaused, preferenceOf])
  // Not from `ended`: a meeting that was just dropped would come back, and React might render without end.
  const present = [...new Set([...meetings, ...kept])].filter((meeting) => {
    const row = rows.get(meeting.id)
    return row?.meeting === meeting && row.state.kind !== "gone"
  })
  if (!isSameList(present, kept)) keep(present)

  useUnknownStateRetry(rows, now, preferences)
  return rows
}
