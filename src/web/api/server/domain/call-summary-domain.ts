/*
 * Defines the structured summary of a call and the input of the job that writes it. The content
 * combines plain lists with small item records, and the input is a transcribed session.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { TranscribedSession } from "./call-bot-domain.ts"

export const ActionItem = Schema.Struct({ description: Schema.String, owner: NullableText, dueDate: NullableText })
export type ActionItem = typeof ActionItem.Type

export const QAItem = Schema.Struct({ question: Schema.String, objection: NullableText, resolution: NullableText })
export type QAItem = typeof QAItem.Type

/**
 * `priority` must be present even when unknown: null passes, a missing key doesn't.
 */
export const FeatureRequest = Schema.Struct({
  description: Schema.String,
  priority: Schema.NullOr(Schema.Literals(["high", "medium", "low"])),
})
export type FeatureRequest = typeof FeatureRequest.Type

/**
 * The lists are required but may be empty. `sentimentScore` can be any finite number, since no
 * range is enforced.
 */
export const CallSummaryContent = Schema.Struct({
  overview: Schema.String,
  objectives: Schema.Array(Schema.String),
  keyDecisions: Schema.Array(Schema.String),
  dealRisks: Schema.Array(Schema.String),
  competitiveMentions: Schema.Array(Schema.String),
  actionItems: Schema.Array(ActionItem),
  questionsAndObjections: Schema.Array(QAItem),
  featureRequests: Schema.Array(FeatureRequest),
  sentimentScore: Schema.Finite,
})
export type CallSummaryContent = typeof CallSummaryContent.Type

/**
 * The same schema object under another name, so a field added to TranscribedSession becomes
 * required in the job input too.
 */
export const SummaryJobInput = TranscribedSession
export type SummaryJobInput = typeof SummaryJobInput.Type
