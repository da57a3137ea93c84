/*
 * Defines the requests and answers of the on-call actions: catching up, what to say next, asking
 * about a line, and drilling down into a card. Each answer joins its own result fields to a common
 * set of usage, card and reason. Requests are strict about blank and overlong text, while the
 * reason in an answer is read leniently, so a newer backend can't break an older client. Drilling
 * down answers with a stream of events instead of a single body.
 */
import { Option, Schema, SchemaGetter } from "effect"
import { NullableText, textUpTo } from "#contract/common/field-kinds.ts"
import { CompanionCardKind } from "../actions/action-records.ts"
import { AgentStreamEvent } from "../agent/agent-stream-event.ts"
import { FilledText } from "../common/fields.ts"

export const CardLane = Schema.Literals(["fast", "full"])
export type CardLane = typeof CardLane.Type

/** Why an action has no result. */
export const OnCallActionReason = Schema.Literals(["no_transcript", "nothing_coachable", "no_prospect_question"])
export type OnCallActionReason = typeof OnCallActionReason.Type

/**
 * Decides which reasons survive decoding: "no_transcript" is kept, while "new", null and { deep:
 * [1] } are dropped, which leaves the key absent.
 */
const isReason = Schema.is(OnCallActionReason)

/**
 * A reason that is unknown to this client must not make the response fail to decode: it reads as no reason. No reason
 * is sent as null.
 */
const LenientReason = Schema.optionalKey(Schema.Json).pipe(
  Schema.decodeTo(Schema.optionalKey(OnCallActionReason), {
    decode: SchemaGetter.transformOptional(Option.filter(isReason)),
    encode: SchemaGetter.transformOptional(Option.orElseSome(() => null)),
  }),
)

export const UsageReport = Schema.Struct({
  model: Schema.String,
  promptTokens: Schema.Finite,
  completionTokens: Schema.Finite,
  totalTokens: Schema.Finite,
})
export type UsageReport = typeof UsageReport.Type

export const CompanionCard = Schema.Struct({
  id: Schema.String,
  threadId: Schema.String,
  messageId: Schema.String,
  kind: CompanionCardKind,
  lane: CardLane,
  content: Schema.String,
  /** The transcript line that the card answers. */
  sourceLine: NullableText,
})
export type CompanionCard = typeof CompanionCard.Type

export const SummaryResult = Schema.Struct({ summary: Schema.String })
export type SummaryResult = typeof SummaryResult.Type

export const SuggestionResult = Schema.Struct({ suggestion: Schema.String })
export type SuggestionResult = typeof SuggestionResult.Type

/**
 * Unlike the summary and the suggestion, an answer also carries an `eventId`.
 */
export const AnswerResult = Schema.Struct({ answer: Schema.String, eventId: Schema.String })
export type AnswerResult = typeof AnswerResult.Type

/**
 * Spread into the three responses below. The card and the reason can be absent, so a caller must
 * not count on a card being there.
 */
const answered = { usage: UsageReport, card: Schema.optionalKey(CompanionCard), reason: LenientReason }

/**
 * Reads as one flat object: `summary` stands beside `usage`, `card` and `reason`, not in an object
 * of its own.
 */
export const CatchUpResponse = Schema.Struct({ ...SummaryResult.fields, ...answered })
export type CatchUpResponse = typeof CatchUpResponse.Type

export const WhatNextResponse = Schema.Struct({ ...SuggestionResult.fields, ...answered })
export type WhatNextResponse = typeof WhatNextResponse.Type

export const AskAgentResponse = Schema.Struct({ ...AnswerResult.fields, ...answered })
export type AskAgentResponse = typeof AskAgentResponse.Type

/** The transcript line that a question is about. */
export const TranscriptAnchor = Schema.Struct({
  speakerId: textUpTo(256),
  speakerName: textUpTo(256),
  ts: textUpTo(64),
  text: textUpTo(5000),
})
export type TranscriptAnchor = typeof TranscriptAnchor.Type

/**
 * A blank id such as " " is refused, and so is one of more than 256 characters.
 */
const Id = FilledText.check(Schema.isMaxLength(256))

/** `threadId` names the thread that receives the card. */
export const OnCallActionRequest = Schema.Struct({ botSessionId: Id, threadId: Schema.optionalKey(Id) })
export type OnCallActionRequest = typeof OnCallActionRequest.Type

/**
 * The question can be left out, since the anchor already says which line is meant. If it is sent,
 * it must not be blank and has at most 2000 characters. The anchor is required.
 */
export const AskAgentRequest = Schema.Struct({
  ...OnCallActionRequest.fields,
  question: Schema.optionalKey(FilledText.check(Schema.isMaxLength(2000))),
  anchor: TranscriptAnchor,
})
export type AskAgentRequest = typeof AskAgentRequest.Type

/**
 * The thread is required here, while `OnCallActionRequest` lets it be absent.
 */
export const DrillDownRequest = Schema.Struct({ cardId: Id, threadId: Id })
export type DrillDownRequest = typeof DrillDownRequest.Type

/**
 * Adds one event to those of the agent's stream. `drill_down_completed` holds the content, the
 * usage and a card that is required, unlike the optional card of the other answers. Spreading the
 * members keeps the union flat, so a reader can switch on one tag.
 */
export const DrillDownStreamEvent = Schema.Union([
  ...AgentStreamEvent.members,
  Schema.TaggedStruct("drill_down_completed", { content: Schema.String, usage: UsageReport, card: CompanionCard }),
])
export type DrillDownStreamEvent = typeof DrillDownStreamEvent.Type
