import { Schema } from "effect"
import { NullableText, UuidText } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

export const FeedbackRating = Schema.Literals(["positive", "negative"])
export type FeedbackRating = typeof FeedbackRating.Type

export const FeedbackView = Schema.Struct({
  id: Schema.String,
  organizationId: Schema.String,
  userId: Schema.String,
  messageId: Schema.String,
  threadId: Schema.String,
  traceId: NullableText,
  rating: FeedbackRating,
  createdAt: Schema.String,
  updatedAt: Schema.String,
})
export type FeedbackView = typeof FeedbackView.Type

export const FeedbackInput = Schema.Struct({
  messageId: UuidText,
  threadId: UuidText,
  traceId: Schema.optionalKey(NullableText),
  rating: FeedbackRating,
})
export type FeedbackInput = typeof FeedbackInput.Type

export const FeedbackStatsQuery = Schema.Struct({
  startDate: Schema.optional(Schema.String),
  endDate: Schema.optional(Schema.String),
  threadId: Schema.optional(Schema.String),
})
export type FeedbackStatsQuery = typeof FeedbackStatsQuery.Type

export const FeedbackStats = Schema.Struct({
  totalPositive: Schema.Finite,
  totalNegative: Schema.Finite,
  positiveRate: Schema.Finite,
  totalResponses: Schema.Finite,
  feedbackRate: Schema.Finite,
})
export type FeedbackStats = typeof FeedbackStats.Type

/** The thread in the body isn't the one that contains the message. */
export class FeedbackThreadMismatch extends apiError<FeedbackThreadMismatch>()("FeedbackThreadMismatch", 400) {}
