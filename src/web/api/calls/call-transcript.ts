import { Schema } from "effect"

/** Times are seconds from the start of the session. */
export const TranscriptSegmentWire = Schema.Struct({
  speaker: Schema.String,
  speakerRole: Schema.String,
  text: Schema.String,
  startTime: Schema.Finite,
  endTime: Schema.Finite,
  isFinal: Schema.Boolean,
})
export type TranscriptSegmentWire = typeof TranscriptSegmentWire.Type

export const TranscriptGap = Schema.Struct({ startTime: Schema.Finite, endTime: Schema.Finite, reason: Schema.String })
export type TranscriptGap = typeof TranscriptGap.Type

export const CallTranscriptWire = Schema.Struct({
  sessionId: Schema.String,
  segments: Schema.Array(TranscriptSegmentWire),
  participants: Schema.Array(Schema.String),
  duration: Schema.Finite,
  gaps: Schema.Array(TranscriptGap),
})
export type CallTranscriptWire = typeof CallTranscriptWire.Type
