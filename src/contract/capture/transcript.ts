import { Schema } from "effect"
import { NullableText } from "../common/field-kinds.ts"
import { UtteranceId } from "../common/identifiers.ts"

/** Seconds from the start of the recording at which an utterance began. */
export const SpokenStartRelativeSchema = Schema.Finite

/** Whether a time comes from the SDK's own clock, or from the recording's start plus an offset. */
export const TranscriptionLagBasis = Schema.Literals(["absolute", "relative"])
export type TranscriptionLagBasis = typeof TranscriptionLagBasis.Type

/** One update of an utterance inside the main process. Its times are epoch milliseconds. */
export const TranscriptChunk = Schema.Struct({
  text: Schema.String,
  speaker: NullableText,
  timestamp: Schema.Number,
  isFinal: Schema.Boolean,
  /** The same in all updates of an utterance. */
  utteranceId: Schema.String,
  spokenStartRelative: Schema.NullOr(SpokenStartRelativeSchema),
  spokenEndAt: Schema.optionalKey(Schema.Number),
  spokenEndBasis: Schema.optionalKey(TranscriptionLagBasis),
  sourceParticipantId: Schema.optionalKey(Schema.String),
})
export type TranscriptChunk = typeof TranscriptChunk.Type

export const SpeakerRole = Schema.Literals(["seller", "buyer", "unknown"])
export type SpeakerRole = typeof SpeakerRole.Type

/** One segment of the backend's live transcript stream. */
export const TranscriptSegmentMessage = Schema.Struct({
  organizationId: Schema.String,
  participantName: NullableText,
  participantId: Schema.String,
  text: Schema.String,
  timestamp: Schema.String,
  type: Schema.Literals(["partial", "complete"]),
  botSessionId: Schema.String,
  traceparent: Schema.optionalKey(Schema.String),
  utteranceId: Schema.optionalKey(UtteranceId),
  spokenStartRelative: Schema.optionalKey(SpokenStartRelativeSchema),
  speakerRole: Schema.optionalKey(SpeakerRole),
  participantRef: Schema.optionalKey(Schema.String),
})
export type TranscriptSegmentMessage = typeof TranscriptSegmentMessage.Type

export const DesktopParticipantEventKind = Schema.Literals(["join", "update", "leave"])
export type DesktopParticipantEventKind = typeof DesktopParticipantEventKind.Type

export const DesktopParticipantEvent = Schema.Struct({
  kind: DesktopParticipantEventKind,
  sourceParticipantId: Schema.String,
  label: NullableText,
  email: NullableText,
  isHost: Schema.Boolean,
  platform: NullableText,
  /** Epoch milliseconds. */
  observedAt: Schema.Number,
})
export type DesktopParticipantEvent = typeof DesktopParticipantEvent.Type
