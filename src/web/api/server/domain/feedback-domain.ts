/*
 * Covers the ratings users give to messages and the scores an evaluation gives them.
 * FeedbackRecord builds on the submitted parameters, while EvalRecord ties scores to a message and
 * to a trace, whose content is held in TraceData. The errors carry the HTTP status they are
 * answered with.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { EvalRecordId, FeedbackId, MessageId, OrganizationId, ThreadId } from "#contract/common/identifiers.ts"
import { apiError } from "../../common/api-error.ts"
import { FeedbackRating, FeedbackView } from "../../feedback/feedback.ts"

export const SubmitFeedbackParams = Schema.Struct({
  messageId: MessageId,
  threadId: ThreadId,
  traceId: NullableText,
  rating: FeedbackRating,
})
export type SubmitFeedbackParams = typeof SubmitFeedbackParams.Type

/**
 * Later keys replace earlier ones of the same name, so the submitted parameters win over the view,
 * and the id and dates listed here win over both.
 */
export const FeedbackRecord = Schema.Struct({
  ...FeedbackView.fields,
  ...SubmitFeedbackParams.fields,
  id: FeedbackId,
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type FeedbackRecord = typeof FeedbackRecord.Type

export const FeedbackFilters = Schema.Struct({
  startDate: Schema.NullOr(Schema.Date),
  endDate: Schema.NullOr(Schema.Date),
  threadId: Schema.NullOr(ThreadId),
})
export type FeedbackFilters = typeof FeedbackFilters.Type

export const EvalDimension = Schema.Literals(["relevance", "helpfulness", "hallucination"])
export type EvalDimension = typeof EvalDimension.Type

/**
 * A record keyed by literals needs each of them. Scores of 0.8 for relevance and 1 for helpfulness
 * fail without a hallucination score, and 1.2 is out of range, while 0 and 1 themselves pass.
 */
export const EvalScores = Schema.Record(
  EvalDimension,
  Schema.Finite.check(Schema.isBetween({ minimum: 0, maximum: 1 })),
)
export type EvalScores = typeof EvalScores.Type

export const EvalRecord = Schema.Struct({
  id: EvalRecordId,
  organizationId: OrganizationId,
  traceId: Schema.String,
  messageId: MessageId,
  scores: EvalScores,
  evaluatedAt: Schema.Date,
})
export type EvalRecord = typeof EvalRecord.Type

export const TraceData = Schema.Struct({
  traceId: Schema.String,
  inputs: Schema.JsonObject,
  outputs: Schema.JsonObject,
  metadata: Schema.JsonObject,
})
export type TraceData = typeof TraceData.Type

export class TraceNotFound extends apiError<TraceNotFound>()("TraceNotFound", 404) {}

export class EvalFailed extends apiError<EvalFailed>()("EvalFailed", 500) {}

export class LLMObservabilityUnauthorized extends apiError<LLMObservabilityUnauthorized>()(
  "LLMObservabilityUnauthorized",
  403,
) {}
