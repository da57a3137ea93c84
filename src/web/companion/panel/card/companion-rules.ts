import { type CompanionCallStatus, type CompanionTab, isCallEnded } from "#web/api/assistance/companion.ts"
import type { CalendarParticipant } from "#web/api/calendar/calendar-meeting.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import { calendarAttendeesToParticipants, fillAttendeeEmails, isBotParticipant } from "../../details/attendees.ts"
import { formatMeetingClockTime, formatMeetingDateTime } from "../../details/meeting-time-formats.ts"

export const COMPANION_TABS: ReadonlyArray<{ readonly value: CompanionTab; readonly label: string }> = [
  { value: "details", label: "Details" },
  { value: "agenda", label: "Agenda" },
  { value: "transcript", label: "Transcript" },
  { value: "summary", label: "Summary" },
]

export const analyticsCallState = (callState: CompanionCallStatus) => (callState === "live" ? "live" : "ended")

type MaybeText = string | null | undefined

export const companionTitle = (threadTitle: MaybeText, fallback: MaybeText, startedAt: string): string =>
  threadTitle?.trim() || fallback?.trim() || `Meeting - ${formatMeetingDateTime(startedAt)}`

export interface CallTimes {
  readonly startedAt: string | null
  readonly endedAt: string | null
  readonly callState: CompanionCallStatus
  readonly scheduledStartAt: string | null
  readonly scheduledEndAt: string | null
}

const clockTimeOf = (time: string | null) => (time === null ? null : formatMeetingClockTime(time))

/** The calendar's times win, also over a call that ran longer. */
export const callTimeLabel = (times: CallTimes): string | null => {
  const { callState, endedAt, scheduledEndAt, scheduledStartAt, startedAt } = times
  const scheduledEnd = clockTimeOf(scheduledEndAt)
  if (scheduledStartAt !== null && clockTimeOf(scheduledStartAt) && scheduledEnd) {
    return `${formatMeetingDateTime(scheduledStartAt)} – ${scheduledEnd}`
  }
  if (startedAt === null) return null
  const end = isCallEnded(callState) && clockTimeOf(endedAt)
  return formatMeetingDateTime(startedAt) + (end ? ` – ${end}` : "")
}

/** Who was in the call, or who was invited while nobody but the bot is known. */
export const companionAttendees = (
  participants: ReadonlyArray<LiveParticipant>,
  invited: ReadonlyArray<CalendarParticipant>,
  botDisplayName: MaybeText,
): ReadonlyArray<LiveParticipant> =>
  participants.some((participant) => !isBotParticipant(participant, botDisplayName))
    ? fillAttendeeEmails(participants, invited)
    : calendarAttendeesToParticipants(invited)
