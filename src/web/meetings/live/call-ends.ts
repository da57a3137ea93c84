import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import type { SessionEndReason } from "#web/api/calls/bot-session.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import type { MeetingSessionSource } from "#web/api/calls/meeting-session.ts"
import type { EndedDesktopCall } from "#web/desktop/relays/call-ended-relay.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import { EARLY_START_MS } from "../calendar/meeting-times.ts"
import { meetingForCall, shareCall } from "./call-matching.ts"
import type { DesktopRecording } from "./desktop-recordings.ts"
import type { SessionEnd } from "./in-progress-sync.ts"
import { type AttendedCall, callStateAfter } from "./meeting-state.ts"

export interface CallEndRecord {
  readonly meetingLink: string
  /** Of the meeting in whose thread it was recorded, if that is known. */
  readonly calendarEventId?: string
  readonly source: MeetingSessionSource
  readonly reason: SessionEndReason
  readonly endedAt: Date
  /** Null or an invalid date when it isn't known. */
  readonly startedAt: Date | null
  readonly sessionId: string | null
}

type Meetings = ReadonlyArray<MeetingInfo>

const toEndRecord = ({ endedAt, startedAt, ...end }: SessionEnd): CallEndRecord => ({
  ...end,
  source: "bot",
  endedAt: new Date(endedAt),
  startedAt: new Date(startedAt),
})

/** One record for each ended session: from `recentEnds`, or else from the session itself. */
export const collectEnds = (
  recentEnds: ReadonlyArray<SessionEnd>,
  sessions: ReadonlyArray<CallBotSession>,
): ReadonlyArray<CallEndRecord> => {
  const ends = new Map(recentEnds.map((end) => [end.sessionId, toEndRecord(end)]))
  for (const { endReason: reason, endedAt, id: sessionId, meetingLink, startedAt } of sessions) {
    if (reason && endedAt && !ends.has(sessionId))
      ends.set(sessionId, toEndRecord({ sessionId, meetingLink, reason, endedAt, startedAt }))
  }
  return [...ends.values()]
}

/** The ends of desktop recordings: those that this page was told of, and those that the backend knows. */
export const collectDesktopEnds = (
  told: ReadonlyArray<EndedDesktopCall>,
  recordings: ReadonlyArray<DesktopRecording>,
): ReadonlyArray<CallEndRecord> => {
  const common = { source: "desktop", sessionId: null } as const
  return [
    ...told.flatMap(({ endedAt, meetingLink, reason, startedAt }) =>
      meetingLink === null ? [] : { ...common, endedAt, meetingLink, reason, startedAt },
    ),
    ...recordings.flatMap(({ calendarEventId, session: { endedAt, endReason, meetingLink, startedAt } }) =>
      endedAt === null
        ? []
        : {
            ...common,
            calendarEventId,
            meetingLink,
            reason: endReason ?? "call_over",
            endedAt: new Date(endedAt),
            startedAt: new Date(startedAt),
          },
    ),
  ]
}

/** For a call whose start isn't known: the meeting that had begun when it ended, or one that was about to. */
export const occurrenceAtOrBefore = (link: string, time: number, meetings: Meetings): MeetingInfo | null => {
  const startsIn = ({ startTime }: MeetingInfo) => Date.parse(startTime) - time
  const ordered = meetings
    .filter(({ meetingLink }) => linksMatch(meetingLink, link))
    .toSorted((one, other) => startsIn(one) - startsIn(other))
  const next = ordered.find((meeting) => startsIn(meeting) > 0 && startsIn(meeting) <= EARLY_START_MS)
  return ordered.findLast((meeting) => startsIn(meeting) <= 0) ?? next ?? null
}

const endBelongsToMeeting = (end: CallEndRecord, id: string, occurrences: Meetings) => {
  const { calendarEventId, endedAt, meetingLink, startedAt } = end
  if (calendarEventId !== undefined) return calendarEventId === id
  const start = startedAt?.getTime() ?? Number.NaN
  const meeting = Number.isNaN(start)
    ? occurrenceAtOrBefore(meetingLink, endedAt.getTime(), occurrences)
    : meetingForCall(meetingLink, start, occurrences)
  return meeting?.id === id
}

/**
 * `occurrences` are all meetings that the call could belong to, this one among them. A meeting may be in the calendar
 * twice, so a call ends all that begin at the same time on its link.
 */
export const latestEndOf = (
  meeting: MeetingInfo,
  ends: ReadonlyArray<CallEndRecord>,
  occurrences: Meetings,
): CallEndRecord | null => {
  const doubles = occurrences.filter((one) => one.id === meeting.id || shareCall(one, meeting))
  return (
    ends
      .filter((end) => doubles.some(({ id }) => endBelongsToMeeting(end, id, occurrences)))
      .toSorted((one, other) => other.endedAt.getTime() - one.endedAt.getTime())[0] ?? null
  )
}

const timeOf = (date: Date | null): number | null => {
  const time = date?.getTime() ?? Number.NaN
  return Number.isNaN(time) ? null : time
}

export const attendedCallOf = ({ endedAt, reason, startedAt }: CallEndRecord): AttendedCall => ({
  state: callStateAfter(reason),
  startedAt: timeOf(startedAt),
  endedAt: timeOf(endedAt),
})
