import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import type { MeetingSessionResponse, MeetingSessionSource } from "#web/api/calls/meeting-session.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import { byLivePriority, IN_CALL_STATUSES, type Sessions } from "../bots/call-bot-sessions.ts"
import { EARLY_START_MS } from "../calendar/meeting-times.ts"
import { meetingForSession, meetingOfThread, type Occurrence } from "./call-matching.ts"
import { isStillActive } from "./use-is-in-call.ts"

/** What has to be stopped for Orvo to leave the call. `captureKey` is the key of its row. */
export type LeaveTarget =
  | { readonly kind: "bot"; readonly captureKey: string; readonly sessionId: string }
  | { readonly kind: "desktop-capture"; readonly captureKey: string }

export interface InProgressMeetingRow {
  readonly key: string
  readonly source: MeetingSessionSource
  readonly title: string | null
  readonly meetingLink: string | null
  readonly startedAt: string
  readonly threadId: string | null
  /** Of the meeting in whose thread it is recorded, if that is known. */
  readonly calendarEventId: string | null
  readonly sourceSessionId: string
  readonly status: "active" | "recording"
  readonly leaveTarget: LeaveTarget
}

export type InProgressRows = ReadonlyArray<InProgressMeetingRow>

const rowOfSession = (session: CallBotSession): InProgressMeetingRow => ({
  key: session.id,
  source: "bot",
  title: session.meetingTitle,
  meetingLink: session.meetingLink,
  startedAt: session.startedAt,
  threadId: session.threadId,
  calendarEventId: null,
  sourceSessionId: session.id,
  status: session.status === "recording" ? "recording" : "active",
  leaveTarget: { kind: "bot", captureKey: session.id, sessionId: session.id },
})

const rowOfMeeting = (meeting: MeetingSessionResponse, calendarEventId: string | null): InProgressMeetingRow => ({
  key: meeting.id,
  source: meeting.source,
  title: meeting.meetingTitle,
  meetingLink: meeting.meetingLink,
  startedAt: meeting.startedAt,
  threadId: meeting.threadId,
  calendarEventId,
  sourceSessionId: meeting.sourceSessionId,
  status: "active",
  leaveTarget:
    meeting.source === "desktop"
      ? { kind: "desktop-capture", captureKey: meeting.id }
      : { kind: "bot", captureKey: meeting.id, sessionId: meeting.sourceSessionId },
})

/** A row for each bot in a call, and one for the active meeting unless a bot's row already represents it. */
export const inProgressRows = (
  sessions: Sessions,
  active: MeetingSessionResponse | null,
  activeEventId: string | null = null,
): InProgressRows => {
  const rows = sessions.filter(({ status }) => IN_CALL_STATUSES.has(status)).map(rowOfSession)
  const isUnlisted =
    active !== null &&
    isStillActive(sessions, active) &&
    !rows.some(({ key, meetingLink }) => key === active.sourceSessionId || linksMatch(meetingLink, active.meetingLink))
  return (isUnlisted ? [...rows, rowOfMeeting(active, activeEventId)] : rows).toSorted(byLivePriority)
}

/** The occurrences of a series share one link, so a running call doesn't belong to a later occurrence. */
export const isCallOf = (
  link: string | null,
  meeting: Pick<MeetingInfo, "meetingLink" | "startTime">,
  now = Date.now(),
): boolean => linksMatch(link, meeting.meetingLink) && Date.parse(meeting.startTime) - now <= EARLY_START_MS

/**
 * By row key. A meeting is paired with one row at most. Back-to-back meetings may share a link, so a call belongs to the
 * one in which it began, and only without such a meeting to the first on its link.
 */
export const matchRowsToMeetings = <Meeting extends Occurrence & Pick<MeetingInfo, "id">>(
  rows: InProgressRows,
  meetings: ReadonlyArray<Meeting>,
  now = Date.now(),
): { readonly matches: ReadonlyMap<string, Meeting> } => {
  const matches = new Map<string, Meeting>()
  const taken = new Set<Meeting>()
  for (const row of rows) {
    const { key, meetingLink } = row
    const free = meetings.filter((meeting) => !taken.has(meeting))
    const onLink = free.filter((meeting) => isCallOf(meetingLink, meeting, now))
    const match =
      meetingOfThread(row, free) ??
      meetingForSession(meetingLink, row.startedAt, onLink) ??
      onLink.find((one) => !one.isUnlisted)
    if (!match) continue
    matches.set(key, match)
    taken.add(match)
  }
  return { matches }
}

/** A call in progress, paired with its calendar meeting. */
export interface InProgressRowView {
  readonly key: string
  readonly meetingInfo: MeetingInfo
  readonly liveThreadId: string | null
  readonly liveSessionId: string
  readonly leaveTarget: LeaveTarget
}

export const toInProgressRowView = (row: InProgressMeetingRow, meetingInfo: MeetingInfo): InProgressRowView => ({
  key: row.key,
  meetingInfo,
  liveThreadId: row.threadId,
  liveSessionId: row.sourceSessionId,
  leaveTarget: row.leaveTarget,
})
