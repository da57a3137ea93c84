import type { RecordingHealthReport } from "#contract/capture/recording-health.ts"
import type { RecordingSessionKind } from "#contract/capture/recording-session.ts"
import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import type { WhisperSessionWire } from "#web/api/assistance/whisper.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import type { DesktopSessionCreateRequest } from "#web/api/desktop/recording-session-wire.ts"
import type { Owned } from "../ownership.ts"

/** The title of the thread of a call that has none. */
export const UNTITLED_CALL = "Call"

export interface Attendee {
  readonly participant: LiveParticipant
  /** Of the latest event about them, in epoch milliseconds. */
  readonly observedAt: number
}

/** What a recorded call has, whoever records it. Its times are epoch milliseconds. */
export interface CallBasics extends Owned {
  /** Its id among the live meetings. */
  readonly meetingId: string
  readonly title: string | null
  readonly link: string | null
  readonly platform: string | null
  readonly threadId: string | null
  readonly startedAt: number
  /** The latest form of each utterance, in the order in which they began. */
  readonly transcript: Array<TranscriptSegmentMessage>
  /** By the recorder's own id for each. */
  readonly attendees: Map<string, Attendee>
  /** Lies ahead while a bot is on its way out. */
  endedAt: number | null
  whisper: WhisperSessionWire | null
}

export interface Recording extends CallBasics {
  readonly source: "desktop"
  readonly kind: RecordingSessionKind
  /** As the desktop app sent it. */
  readonly request: DesktopSessionCreateRequest
  readonly healthReports: Array<RecordingHealthReport>
  pausedAt: number | null
}

export interface BotSession extends CallBasics {
  readonly source: "bot"
  readonly link: string
  readonly platform: string
  /** From its start until the host lets it in. */
  readonly admittedAfterMs: number
  /** The calendar event that auto-join sent it to; null for a bot that was added by hand. */
  readonly bookedFor: string | null
  /** Why it ends, once `endedAt` is set. */
  ending: "call_over" | "not_admitted" | "removed"
}

export type Call = Recording | BotSession

export const hasEnded = ({ endedAt }: Call, now: number): boolean => endedAt !== null && endedAt <= now

export const isPractice = (call: Call): boolean => call.source === "desktop" && call.kind === "practice"
