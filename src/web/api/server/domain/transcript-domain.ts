/*
 * Declares the schemas for call transcripts: single segments, the transcript of one bot session,
 * and a joined form that also lists gaps. Segments extend the wire form with a speaker role and
 * optional utterance details, and the larger schemas nest them.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { BotSessionId } from "#contract/common/identifiers.ts"
import { TranscriptGap, TranscriptSegmentWire } from "../../calls/call-transcript.ts"
import { SpeakerRole } from "../../calls/live-participant.ts"

/**
 * `publishedAt` is a finite number, not a Date, so it can't be compared directly with the Date in
 * TranscriptEvent.
 */
export const TranscriptSegment = Schema.Struct({
  ...TranscriptSegmentWire.fields,
  speakerRole: SpeakerRole,
  utteranceId: Schema.optionalKey(Schema.String),
  /** True if the backend generated the id itself. */
  syntheticUtteranceId: Schema.optionalKey(Schema.Boolean),
  publishedAt: Schema.optionalKey(Schema.Finite),
})
export type TranscriptSegment = typeof TranscriptSegment.Type

export const CallTranscript = Schema.Struct({
  sessionId: BotSessionId,
  segments: Schema.Array(TranscriptSegment),
  participants: Schema.Array(Schema.String),
  duration: Schema.Finite,
})
export type CallTranscript = typeof CallTranscript.Type

/**
 * `gaps` is required; a transcript without gaps carries an empty list.
 */
export const ConcatenatedTranscript = Schema.Struct({ ...CallTranscript.fields, gaps: Schema.Array(TranscriptGap) })
export type ConcatenatedTranscript = typeof ConcatenatedTranscript.Type

export const Participant = Schema.Struct({ name: NullableText, isHost: Schema.Boolean })
export type Participant = typeof Participant.Type

export const TranscriptEvent = Schema.Struct({
  sessionId: BotSessionId,
  speaker: Schema.String,
  text: Schema.String,
  timestamp: Schema.Date,
  isFinal: Schema.Boolean,
})
export type TranscriptEvent = typeof TranscriptEvent.Type
