import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import type { CaptureMode } from "#web/meetings/capture/capture-control-rules.ts"
import { meetingSpan } from "#web/meetings/calendar/meeting-times.ts"
import { attendedCallOf, type CallEndRecord, latestEndOf } from "#web/meetings/live/call-ends.ts"
import { ROW_GONE_AFTER_END_MS } from "#web/meetings/live/call-matching.ts"
import type { InProgressRowView } from "#web/meetings/live/in-progress-rows.ts"
import { hasCallEndedMeeting } from "#web/meetings/live/meeting-state.ts"

export type CallRowState =
  | { readonly kind: "upcoming" | "paused" | "joining" | "gone" }
  | { readonly kind: "recording"; readonly mode: CaptureMode }
  /** The meeting has begun, and would be recorded if its call were joined. */
  | { readonly kind: "not_started"; readonly mode: CaptureMode }
  /** It has begun, and isn't to be recorded. */
  | { readonly kind: "off" }
  /** It has begun, but it has no call, or how to record that couldn't be read. */
  | { readonly kind: "unknown" }

export interface CallRow {
  readonly meeting: CalendarMeeting
  readonly state: CallRowState
  readonly effectiveMode: PerMeetingMode | null
  readonly captureRow: InProgressRowView | null
  readonly joiningSession: CallBotSession | null
  /** The meeting's call, running or over. */
  readonly companionSessionId: string | null
}

export interface CallRowFacts extends Pick<CallRow, "captureRow" | "effectiveMode" | "joiningSession" | "meeting"> {
  readonly now: Date
  readonly capturePaused: boolean
  readonly ends: ReadonlyArray<CallEndRecord>
  readonly occurrences: ReadonlyArray<CalendarMeeting>
}

/** A bot can't be paused. */
const stateOfCapture = ({ leaveTarget }: InProgressRowView, isPaused: boolean): CallRowState => {
  if (leaveTarget.kind === "bot") return { kind: "recording", mode: "participant" }
  return isPaused ? { kind: "paused" } : { kind: "recording", mode: "notetaker" }
}

const callRowState = (facts: CallRowFacts, latestEnd: CallEndRecord | null): CallRowState => {
  const { captureRow, effectiveMode, meeting } = facts
  const now = facts.now.getTime()
  if (captureRow) return stateOfCapture(captureRow, facts.capturePaused)
  if (facts.joiningSession) return { kind: "joining" }
  const { end, start } = meetingSpan(meeting)
  if (latestEnd && hasCallEndedMeeting(attendedCallOf(latestEnd), start)) return { kind: "gone" }
  if (now < start) return { kind: "upcoming" }
  if (now >= end + ROW_GONE_AFTER_END_MS) return { kind: "gone" }
  if (effectiveMode === "do_not_record") return { kind: "off" }
  if (effectiveMode === null || meeting.meetingLink === null) return { kind: "unknown" }
  return { kind: "not_started", mode: effectiveMode === "notetaker" ? "notetaker" : "participant" }
}

export const buildCallRow = (facts: CallRowFacts): CallRow => {
  const { captureRow, effectiveMode, joiningSession, meeting } = facts
  const latestEnd = latestEndOf(meeting, facts.ends, facts.occurrences)
  return {
    meeting,
    state: callRowState(facts, latestEnd),
    effectiveMode,
    captureRow,
    joiningSession,
    companionSessionId: captureRow?.liveSessionId ?? joiningSession?.id ?? latestEnd?.sessionId ?? null,
  }
}
