import { Schema } from "effect"
import { NullableText, textUpTo, UuidText } from "#contract/common/field-kinds.ts"
import { SuggestionsMeetingLink } from "#contract/meeting-link/suggestions-link.ts"

export const WHISPER_COMMENT_MAX = 4000

export const SUGGESTION_FEEDBACK_SUBMITTED_EVENT = "whisper.suggestion.feedback_submitted"
export const WHISPER_FEEDBACK_SUBMITTED_EVENT = "whisper.detection.feedback_submitted"

export const WhisperSessionStatus = Schema.Literals(["joining", "active", "ended", "failed"])
export type WhisperSessionStatus = typeof WhisperSessionStatus.Type

export const SuggestionType = Schema.Literals([
  "question_answer",
  "objection_handle",
  "discovery_question",
  "talking_point",
])
export type SuggestionType = typeof SuggestionType.Type

export const FeedbackEntityType = Schema.Literals(["detection", "suggestion"])
export type FeedbackEntityType = typeof FeedbackEntityType.Type

export const FeedbackScore = Schema.Literals(["thumbs_up", "thumbs_down"])
export type FeedbackScore = typeof FeedbackScore.Type

export const StartWhisperSessionRequest = Schema.Struct({
  meetingLink: SuggestionsMeetingLink,
  threadId: Schema.String,
  botSessionId: Schema.String,
})
export type StartWhisperSessionRequest = typeof StartWhisperSessionRequest.Type

export const WhisperSessionWire = Schema.Struct({
  id: Schema.String,
  botSessionId: Schema.String,
  threadId: Schema.String,
  userId: Schema.String,
  meetingLink: Schema.String,
  status: Schema.String,
  startedAt: Schema.String,
  endedAt: NullableText,
  organizationId: Schema.String,
  createdAt: Schema.String,
  updatedAt: Schema.String,
})
export type WhisperSessionWire = typeof WhisperSessionWire.Type

export const WhisperSuggestionWire = Schema.Struct({
  id: Schema.String,
  botSessionId: Schema.String,
  detectionId: Schema.String,
  type: Schema.String,
  reasoning: Schema.String,
  content: Schema.String,
  timestamp: Schema.String,
  dismissed: Schema.Boolean,
})
export type WhisperSuggestionWire = typeof WhisperSuggestionWire.Type

export const WhisperFeedbackRequest = Schema.Struct({
  entityId: UuidText,
  entityType: FeedbackEntityType,
  score: FeedbackScore,
  comment: Schema.optionalKey(Schema.NullOr(textUpTo(WHISPER_COMMENT_MAX))),
})
export type WhisperFeedbackRequest = typeof WhisperFeedbackRequest.Type

export const WhisperFeedbackWire = Schema.Struct({
  id: Schema.String,
  botSessionId: Schema.String,
  organizationId: Schema.String,
  entityId: Schema.String,
  entityType: FeedbackEntityType,
  score: FeedbackScore,
  comment: NullableText,
  userId: Schema.String,
  createdAt: Schema.String,
  langsmithFeedbackId: NullableText,
})
export type WhisperFeedbackWire = typeof WhisperFeedbackWire.Type

export const LiveCallSuggestionPreferences = Schema.Struct({
  proactiveQuestionsEnabled: Schema.Boolean,
  proactiveObjectionsEnabled: Schema.Boolean,
})
export type LiveCallSuggestionPreferences = typeof LiveCallSuggestionPreferences.Type

export const DEFAULT_LIVE_CALL_SUGGESTION_PREFERENCES: LiveCallSuggestionPreferences = {
  proactiveQuestionsEnabled: true,
  proactiveObjectionsEnabled: true,
}

export const LiveCallSuggestionSwitches = Schema.Struct({
  proactiveQuestionsEnabled: Schema.optionalKey(Schema.Boolean),
  proactiveObjectionsEnabled: Schema.optionalKey(Schema.Boolean),
}).check(Schema.makeFilter((switches) => Object.keys(switches).length > 0 || "must set at least one switch"))
export type LiveCallSuggestionSwitches = typeof LiveCallSuggestionSwitches.Type
