import type { RecordingHealthReport } from "#contract/capture/recording-health.ts"
import type { RecordingSessionKind } from "#contract/capture/recording-session.ts"
import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import type { WhisperSessionWire } from "#web/api/assistance/whisper.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import type { DesktopSessionCreateRequest } from "#web/api/desktop/recording-session-wire.ts"
import type { Owned } from "../ownership.ts"

/** The thread title for a call without a title. */
export const UNTITLED_CALL = "Call"

export interface Attendee {
  readonly participant: LiveParticipant
  /** When the latest event about this participant was observed, in epoch milliseconds. */
  readonly observedAt: number
}

/** What desktop recordings and bot sessions have in common. Times are epoch milliseconds. */
interface CallBasics extends Owned {
  /** The id under which the live-meetings endpoints know the call. */
  readonly meetingId: string
  readonly title: string | null
  readonly link: string | null
  readonly platform: string | null
  readonly threadId: string | null
  readonly startedAt: number
  /** The latest form of each utterance, in the order in which they began. */
  readonly transcript: Array<TranscriptSegmentMessage>
  /** Keyed by the recording SDK's or the bot vendor's participant id. */
  readonly attendees: Map<string, Attendee>
  /** In the future while a bot is being removed. */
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
  /** Time in the waiting room, from `startedAt` on. */
  readonly admittedAfterMs: number
  /** The calendar event for which auto-join scheduled the bot; null for a bot that was added by hand. */
  readonly bookedFor: string | null
  /** Why it ends, once `endedAt` is set. */
  ending: "call_over" | "not_admitted" | "removed"
}

export type Call = Recording | BotSession

export const hasEnded = ({ endedAt }: Call, now: number): boolean => endedAt !== null && endedAt <= now

export const isPractice = (call: Call): boolean => call.source === "desktop" && call.kind === "practice"
