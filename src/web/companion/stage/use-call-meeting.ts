import { Atom } from "effect/reactivity"
import { useMemo } from "react"
import { CalendarGroup } from "#web/api/calendar/calendar-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { calendarEventIdFromThreadKey } from "#web/api/threads/thread-key.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { rereadOnCalendarChange, useUpcomingMeetings } from "#web/meetings/calendar/use-upcoming-meetings.ts"
import { meetingForSession } from "#web/meetings/live/call-matching.ts"
import { threadQuery } from "#web/threads/thread-queries.ts"

const meetingDetailsQuery = Atom.family((meetingId: string) =>
  Atom.make((get) => {
    rereadOnCalendarChange(get)
    return ApiClient.call(CalendarGroup, "getMeetingDetails", { path: { meetingId } })
  }),
)

/** A failed read gives no meeting: every view of a call can do without one. */
export const useMeetingDetails = (meetingId: string | null) => {
  const { data, error, isLoading } = useQuery(meetingId === null ? null : meetingDetailsQuery(meetingId))
  const isCancelled = error?._tag === "MeetingNotFound"
  return { meeting: isCancelled ? null : (data ?? null), isLoading }
}

interface CallFacts {
  readonly meetingLink: string | null
  readonly startedAt: string | null
}

/**
 * A call's thread and its calendar meeting: the one that the thread was made for, else the one on the call's link in
 * which it began. A personal room or a series has other meetings on that link, perhaps with other people.
 */
export const useCallMeeting = (threadId: string | null, { meetingLink, startedAt }: CallFacts) => {
  const thread = useQuery(threadId === null ? null : threadQuery(threadId))
  const calendar = useCalendarConnectionStatus()
  const eventId = calendarEventIdFromThreadKey(thread.data?.externalKey ?? null)
  const details = useMeetingDetails(calendar.isConnected ? eventId : null)
  const upcoming = useUpcomingMeetings(calendar.isConnected && meetingLink !== null)
  const linked = useMemo(
    () => meetingForSession(meetingLink, startedAt ?? "", upcoming.meetings),
    [meetingLink, startedAt, upcoming.meetings],
  )

  const meeting = details.isLoading ? null : (details.meeting ?? linked)
  const awaitsCalendar = calendar.isInitialLoading && eventId !== null
  return {
    thread: thread.data ?? null,
    meeting,
    /** A meeting may still be found. */
    isLoading: meeting === null && (thread.isLoading || awaitsCalendar || details.isLoading || upcoming.isLoading),
  }
}
