import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import type { CompanionCallStatus } from "#web/api/assistance/companion.ts"
import type { CalendarMeeting, CalendarParticipant } from "#web/api/calendar/calendar-meeting.ts"
import { localDayKey } from "#web/meetings/calendar/meeting-times.ts"
import { parseTimestampMs } from "../session/thread-call-session.ts"

export type Stage = "upcoming" | "live" | "ended"

const DEFAULT_MEETING_MS = 3_600_000
const NO_ATTENDEES: ReadonlyArray<CalendarParticipant> = []

/** A recording decides by itself. A bot that was removed doesn't end a meeting that the calendar still has running. */
export const stageFromSchedule = (
  callState: CompanionCallStatus | null,
  scheduledStart: string | null,
  scheduledEnd: string | null,
  now: number,
): Stage | null => {
  if (callState === "live") return "live"
  if (callState === "ended" || (callState === "removed" && scheduledStart === null)) return "ended"
  const start = parseTimestampMs(scheduledStart)
  if (start === null) return null
  if (now < start) return "upcoming"
  const end = scheduledEnd === null ? start + DEFAULT_MEETING_MS : (parseTimestampMs(scheduledEnd) ?? Infinity)
  return now > end ? "ended" : "live"
}

/**
 * After a first call, such as one to which the customer didn't come, a meeting may be moved to a later day. One that is
 * still scheduled for the day of its call was probably held early.
 */
export const wasPostponedAfterCall = (callEndedAt: string | null, scheduledStart: string | null): boolean => {
  const [end, start] = [parseTimestampMs(callEndedAt), parseTimestampMs(scheduledStart)]
  return end !== null && start !== null && localDayKey(new Date(start)) > localDayKey(new Date(end))
}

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
