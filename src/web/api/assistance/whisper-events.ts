/*
 * Defines the data of the events that arrive while suggestions run: a suggestion, a detection, and
 * the removal of feedback. Detections are read leniently: a category other than "objection"
 * becomes "question", so a new category can't make the event fail to decode. The original category
 * is lost by this, and encoding writes the one that was read.
 */
import { Schema, SchemaGetter } from "effect"
import { BotSessionId } from "#contract/common/identifiers.ts"
import { DetectionCategory } from "../actions/action-records.ts"
import { FeedbackEntityType, WhisperSuggestionWire } from "./whisper.ts"

/**
 * The suggestion as the endpoints return it, with the bot session added, so that a receiver can
 * tell which call it belongs to.
 */
export const SuggestionEvent = Schema.Struct({ ...WhisperSuggestionWire.fields, botSessionId: BotSessionId })
export type SuggestionEvent = typeof SuggestionEvent.Type

/** A category that this client doesn't know is shown as a question. */
const LenientCategory = Schema.String.pipe(
  Schema.decodeTo(DetectionCategory, {
    decode: SchemaGetter.transform((category) => (category === "objection" ? category : "question")),
    encode: SchemaGetter.passthroughSubtype(),
  }),
)

/** A question or an objection that the backend heard in the call. */
export const DetectionEvent = Schema.Struct({
  id: Schema.String,
  botSessionId: Schema.String,
  organizationId: Schema.String,
  category: LenientCategory,
  quote: Schema.String,
  speaker: Schema.String,
  topic: Schema.String,
  reasoning: Schema.String,
  turn: Schema.Finite,
  detectedAt: Schema.String,
  participantRole: Schema.String,
  langsmithDetectRunId: Schema.String,
})
export type DetectionEvent = typeof DetectionEvent.Type

/**
 * `cleared` can only be true, and `userId` can be absent. The entity is identified by its type and
 * id together.
 */
export const FeedbackClearedEvent = Schema.Struct({
  entityId: Schema.String,
  entityType: FeedbackEntityType,
  cleared: Schema.Literal(true),
  userId: Schema.optionalKey(Schema.String),
})
export type FeedbackClearedEvent = typeof FeedbackClearedEvent.Type
