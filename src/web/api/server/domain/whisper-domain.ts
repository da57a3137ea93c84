/*
 * Declares the schemas for live assistance during a call, from the call session through detections
 * to suggestions and feedback. A window of transcript segments and known roles is the input for
 * analysis; a gate decision passes or suppresses a detection, retrieved context supports
 * generation, and a suggestion points back to its detection by id. Session, detection, suggestion
 * and feedback share the same bot session and organization fields. The errors separate failures
 * that carry an HTTP status from those that stay internal or tagged.
 */
import { Schema } from "effect"
import { defaulted, NullableText } from "#contract/common/field-kinds.ts"
import { BotSessionId, CallSessionId, OrganizationId, ThreadId, UserId } from "#contract/common/identifiers.ts"
import { SpeakerRole } from "#contract/capture/transcript.ts"
import { DetectionCategory } from "../../actions/action-records.ts"
import { TranscriptSegment } from "./transcript-domain.ts"
import { apiError, internalError } from "../../common/api-error.ts"
import { DetectionEvent } from "../../assistance/whisper-events.ts"
import {
  SuggestionType,
  WhisperFeedbackWire,
  WhisperSessionStatus,
  WhisperSuggestionWire,
} from "../../assistance/whisper.ts"

export const DetectionId = Schema.String.pipe(Schema.brand("DetectionId"))
export type DetectionId = typeof DetectionId.Type

export const WhisperSuggestionId = Schema.String.pipe(Schema.brand("WhisperSuggestionId"))
export type WhisperSuggestionId = typeof WhisperSuggestionId.Type

export const WhisperFeedbackId = Schema.String.pipe(Schema.brand("WhisperFeedbackId"))
export type WhisperFeedbackId = typeof WhisperFeedbackId.Type

export const DetectionSource = Schema.Literals([
  "llm",
  "gate_then_llm",
  "decisions_v1",
  "decisions_v2",
  "gate_off",
  "unknown",
])
export type DetectionSource = typeof DetectionSource.Type

/**
 * The names of the layers that can hold a detection back. GateDecision accepts any of them, while
 * Detection stores just a subset.
 */
export const SuppressionLayer = Schema.Literals([
  "L1_prompt",
  "L2_quote_hash",
  "L3_jaccard_quote",
  "L4_topic_speaker",
  "L5_self_batch",
])
export type SuppressionLayer = typeof SuppressionLayer.Type

/**
 * Spread into the four records that belong to a call, so that each can be scoped by bot session
 * and organization without a join.
 */
const inCall = { botSessionId: BotSessionId, organizationId: OrganizationId }

export const CallSession = Schema.Struct({
  id: CallSessionId,
  ...inCall,
  threadId: ThreadId,
  userId: UserId,
  meetingLink: Schema.String,
  status: WhisperSessionStatus,
  startedAt: Schema.Date,
  endedAt: Schema.NullOr(Schema.Date),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type CallSession = typeof CallSession.Type

/**
 * `dedupLayer` admits just "passed" and "L5_self_batch", so a detection held back by another layer
 * can't be stored with that layer's name. Missing input falls back to "passed" for the layer and
 * "unknown" for the source.
 */
export const Detection = Schema.Struct({
  ...DetectionEvent.fields,
  id: DetectionId,
  ...inCall,
  category: DetectionCategory,
  detectedAt: Schema.Date,
  participantRole: SpeakerRole,
  dedupLayer: defaulted(Schema.Literals(["passed", "L5_self_batch"]), "passed"),
  utteranceId: Schema.optionalKey(Schema.String),
  source: defaulted(DetectionSource, "unknown"),
})
export type Detection = typeof Detection.Type

/**
 * `detectionId` is required, so the detection needs its id before a suggestion can be built.
 */
export const WhisperSuggestion = Schema.Struct({
  ...WhisperSuggestionWire.fields,
  id: WhisperSuggestionId,
  ...inCall,
  detectionId: DetectionId,
  type: SuggestionType,
  timestamp: Schema.Date,
  langsmithGenerateRunId: Schema.String,
  viewInPrompt: Schema.optionalKey(Schema.Boolean),
})
export type WhisperSuggestion = typeof WhisperSuggestion.Type

/**
 * `viewInPrompt` is null here when unknown, whereas WhisperSuggestion leaves the key out, so a
 * conversion must turn absence into null.
 */
export const ReviewedSuggestion = Schema.Struct({
  suggestionRef: WhisperSuggestionId,
  type: SuggestionType,
  text: Schema.String,
  utteranceId: NullableText,
  deliveredAt: Schema.Date,
  viewInPrompt: Schema.NullOr(Schema.Boolean),
})
export type ReviewedSuggestion = typeof ReviewedSuggestion.Type

/**
 * `suggestion` is null for a detection that has none, so a card can exist before or without
 * generated text.
 */
export const DetectionCard = Schema.Struct({ detection: Detection, suggestion: Schema.NullOr(WhisperSuggestion) })
export type DetectionCard = typeof DetectionCard.Type

export const WhisperFeedback = Schema.Struct({
  ...WhisperFeedbackWire.fields,
  id: WhisperFeedbackId,
  ...inCall,
  userId: UserId,
  createdAt: Schema.Date,
})
export type WhisperFeedback = typeof WhisperFeedback.Type

/**
 * `confidence` is a finite number with no bounds checked here.
 */
export const CurrentTopic = Schema.Struct({
  topic: Schema.String,
  confidence: Schema.Finite,
  classifiedAt: Schema.Date,
})
export type CurrentTopic = typeof CurrentTopic.Type

/**
 * SpeakerRole comes from the capture contract here, whereas TranscriptSegment takes its own from
 * the calls module.
 */
export const ParticipantRole = Schema.Struct({ speaker: Schema.String, role: SpeakerRole })
export type ParticipantRole = typeof ParticipantRole.Type

export const ParticipantRoles = Schema.Struct({ seller: Schema.String, buyer: Schema.String })
export type ParticipantRoles = typeof ParticipantRoles.Type

export const StartSessionInput = Schema.Struct({ meetingLink: Schema.String, threadId: ThreadId })
export type StartSessionInput = typeof StartSessionInput.Type

/**
 * The schema doesn't check that `incomingSegments` also occur in `allSegments`; whoever builds the
 * window decides that.
 */
export const TranscriptWindow = Schema.Struct({
  botSessionId: BotSessionId,
  allSegments: Schema.Array(TranscriptSegment),
  incomingSegments: Schema.Array(TranscriptSegment),
  knownParticipantRoles: Schema.Array(ParticipantRole),
})
export type TranscriptWindow = typeof TranscriptWindow.Type

/** Whether a detection is new enough to be shown. */
export const GateDecision = Schema.Union([
  Schema.Struct({ outcome: Schema.Literal("pass") }),
  Schema.Struct({
    outcome: Schema.Literal("suppress"),
    layer: SuppressionLayer,
    againstId: Schema.optionalKey(DetectionId),
    threshold: Schema.optionalKey(Schema.Finite),
    score: Schema.optionalKey(Schema.Finite),
  }),
])
/**
 * Check `outcome` first: `layer` exists just on "suppress". For example, { outcome: "suppress",
 * layer: "L3_jaccard_quote", threshold: 0.8, score: 0.9 } is valid, and so is the same object
 * without its two numbers, because a layer needn't compare scores.
 */
export type GateDecision = typeof GateDecision.Type

export const RetrievalQuery = Schema.Struct({ text: Schema.String, topN: Schema.Finite, minScore: Schema.Finite })
export type RetrievalQuery = typeof RetrievalQuery.Type

export const RetrievedItem = Schema.Struct({ contentId: Schema.String, score: Schema.Finite })
export type RetrievedItem = typeof RetrievedItem.Type

/**
 * Just `results` is required. `knowledge` can tell an empty result from a failed lookup: "none"
 * and "unavailable" are separate values, and a missing key says neither.
 */
export const RetrievedContext = Schema.Struct({
  results: Schema.Array(Schema.String),
  query: Schema.optionalKey(RetrievalQuery),
  items: Schema.optionalKey(Schema.Array(RetrievedItem)),
  knowledge: Schema.optionalKey(Schema.Literals(["retrieved", "none", "unavailable"])),
  companionView: Schema.optionalKey(Schema.String),
})
export type RetrievedContext = typeof RetrievedContext.Type

export class GenerationFailed extends apiError<GenerationFailed>()("GenerationFailed", 500) {}

export class AnalysisFailed extends apiError<AnalysisFailed>()("AnalysisFailed", 500) {}

/**
 * `status` is optional because a timeout or a missing key, for example, has no HTTP response to
 * take it from. Branch on `reason` rather than on the message text.
 */
export class DecisionGateFailed extends Schema.TaggedError<DecisionGateFailed>()("DecisionGateFailed", {
  reason: Schema.Literals(["missing_api_key", "http_status", "timeout", "transport", "malformed_response"]),
  status: Schema.optionalKey(Schema.Finite),
  message: Schema.String,
}) {}

export class TopicClassificationFailed extends internalError<TopicClassificationFailed>()(
  "TopicClassificationFailed",
) {}
