import type { MeetingContext } from "#contract/capture/capture-session.ts"
import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import type { CalendarMeeting, CalendarParticipant } from "#web/api/calendar/calendar-meeting.ts"
import type { Stage } from "#web/meetings/live/meeting-state.ts"

const NO_ATTENDEES: ReadonlyArray<CalendarParticipant> = []

export const stageStartOf = (
  stage: Stage | null,
  threadCreatedAt: string | null,
  sessionEndedAt: string | null,
  scheduledEnd: string | null,
): string | null => {
  if (stage === "upcoming") return threadCreatedAt
  return stage === "ended" ? (sessionEndedAt ?? scheduledEnd) : null
}

/** An all-day event names a date, whose midnight isn't a time to show. */
export const shownTimes = (meeting: CalendarMeeting | null) => ({
  scheduledStart: meeting && !meeting.isAllDay ? meeting.startTime : null,
  scheduledEnd: meeting && !meeting.isAllDay ? meeting.endTime : null,
})

export const effectiveRecordingMode = (
  meeting: CalendarMeeting | null,
  overrideOf: (meeting: CalendarMeeting) => PerMeetingMode | null,
  defaultMode: PerMeetingMode | null,
): PerMeetingMode | null => (meeting && overrideOf(meeting)) ?? defaultMode

/** Whether this computer's recording is that of the meeting. */
export const isRecordingOf = (recorded: MeetingContext | null, meeting: CalendarMeeting | null): boolean =>
  recorded !== null &&
  meeting !== null &&
  (recorded.calendarEventId === meeting.id || linksMatch(recorded.meetingLink, meeting.meetingLink))

export const meetingFacts = (
  call: { readonly meetingLink: string | null; readonly meetingTitle: string | null },
  meeting: CalendarMeeting | null,
  threadTitle: string | null,
) => {
  const participants = meeting?.participants ?? NO_ATTENDEES
  return {
    meetingLink: call.meetingLink ?? meeting?.meetingLink ?? null,
    title: meeting?.title ?? call.meetingTitle ?? threadTitle,
    participants,
    attendeeCount: participants.length,
  }
}
