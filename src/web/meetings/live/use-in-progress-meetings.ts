import { useAtomMount, useAtomValue } from "@effect/atom-react"
import { useMemo } from "react"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { calendarEventIdFromThreadKey } from "#web/api/threads/thread-key.ts"
import { threadQuery } from "#web/threads/thread-queries.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import { callBotSessionsAtom } from "../bots/call-bot-sessions.ts"
import { inProgressRows, type InProgressRows, matchRowsToMeetings, toInProgressRowView } from "./in-progress-rows.ts"
import { inProgressPollAtom } from "./in-progress-sync.ts"
import { useActiveMeeting } from "./use-active-meeting.ts"

export const useInProgressMeetings = (): InProgressRows => {
  useAtomMount(inProgressPollAtom)
  const sessions = useAtomValue(callBotSessionsAtom)
  const { activeMeeting } = useActiveMeeting()
  const thread = useQuery(activeMeeting?.source === "desktop" ? threadQuery(activeMeeting.threadId) : null).data
  const eventId = calendarEventIdFromThreadKey(thread?.externalKey ?? null)
  return useMemo(() => inProgressRows(sessions, activeMeeting, eventId), [sessions, activeMeeting, eventId])
}

/** The calls in progress that belong to one of these meetings. */
export const useInProgressMeetingRows = (meetings: ReadonlyArray<MeetingInfo>) => {
  const rows = useInProgressMeetings()
  return useMemo(() => {
    const { matches } = matchRowsToMeetings(rows, meetings)
    return {
      inProgressRows: rows.flatMap((row) => {
        const meeting = matches.get(row.key)
        return meeting ? [toInProgressRowView(row, meeting)] : []
      }),
    }
  }, [rows, meetings])
}
