import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import type { MeetingCallPreference } from "#contract/meetings/call-preference.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import type { CallEndRecord } from "#web/meetings/live/call-ends.ts"
import { byStartTime, callsByMeeting } from "#web/meetings/live/call-matching.ts"
import { type InProgressRows, toInProgressRowView } from "#web/meetings/live/in-progress-rows.ts"
import { buildCallRow, type CallRow } from "./call-row.ts"

type Meetings = ReadonlyArray<CalendarMeeting>

export interface CallRowsInput {
  readonly meetings: Meetings
  /**
   * Those of the last rows, and those that have ended. The calendar stops listing a meeting at its end, but its row stays
   * a little longer, and a call that ran over is still its own, not that of the next meeting on the link.
   */
  readonly kept: Meetings
  readonly now: Date
  readonly callsInProgress: InProgressRows
  readonly sessions: ReadonlyArray<CallBotSession>
  readonly ends: ReadonlyArray<CallEndRecord>
  readonly capturePaused: boolean
  readonly preferenceOf: (meeting: CalendarMeeting) => MeetingCallPreference | null
}

/** This computer takes notes of a meeting that no bot can join. */
const effectiveModeOf = (preference: MeetingCallPreference | null): PerMeetingMode | null =>
  preference?.effectiveMode === "call_participant" && !preference.botAvailable
    ? "notetaker"
    : (preference?.effectiveMode ?? null)

/** One row for each meeting, by its id and in the order of their start. */
export const callRowsOf = (input: CallRowsInput): ReadonlyMap<string, CallRow> => {
  const { capturePaused, ends, meetings, now } = input
  const listed = new Set(meetings.map(({ id }) => id))
  const occurrences = [...meetings, ...input.kept.filter(({ id }) => !listed.has(id))].toSorted(byStartTime)

  const captures = callsByMeeting(input.callsInProgress, occurrences)
  const joining = callsByMeeting(
    input.sessions.filter(({ status }) => status === "joining"),
    occurrences.filter(({ id }) => !captures.has(id)),
  )
  // Taken off the calendar before its end, a meeting only keeps its row while its call goes on.
  const isCancelled = ({ endTime, id }: CalendarMeeting) =>
    !listed.has(id) && Date.parse(endTime) > now.getTime() && !captures.has(id) && !joining.has(id)

  const rowOf = (meeting: CalendarMeeting): CallRow => {
    const capture = captures.get(meeting.id)
    return buildCallRow({
      meeting,
      now,
      ends,
      occurrences,
      capturePaused,
      effectiveMode: effectiveModeOf(input.preferenceOf(meeting)),
      captureRow: capture ? toInProgressRowView(capture.call, meeting) : null,
      joiningSession: joining.get(meeting.id)?.call ?? null,
    })
  }
  return new Map(occurrences.filter((one) => !isCancelled(one)).map((meeting) => [meeting.id, rowOf(meeting)]))
}
