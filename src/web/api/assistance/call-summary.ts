/*
 * Models the summary of a finished call and the failures of asking for it. The status is a union
 * told apart by `status`: content exists only when it is ready, and an error reason only when it
 * has failed. The event that announces a change carries the session and the bare status, so the
 * text itself has to be read separately.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"

export const SummaryPending = Schema.Struct({ status: Schema.Literal("pending") })
export type SummaryPending = typeof SummaryPending.Type

export const SummaryReady = Schema.Struct({ status: Schema.Literal("ready"), content: Schema.String })
export type SummaryReady = typeof SummaryReady.Type

/**
 * The reason can be null, so a reader should rely on the status to recognise a failure.
 */
export const SummaryFailed = Schema.Struct({ status: Schema.Literal("failed"), errorReason: NullableText })
export type SummaryFailed = typeof SummaryFailed.Type

export const SummaryStatus = Schema.Union([SummaryPending, SummaryReady, SummaryFailed])
export type SummaryStatus = typeof SummaryStatus.Type

/** The data of a "summary_status" event, which is sent as JSON text. */
export const SummaryStatusEvent = Schema.fromJsonString(
  Schema.Struct({ sessionId: Schema.String, status: Schema.Literals(["pending", "ready", "failed"]) }),
)
export type SummaryStatusEvent = typeof SummaryStatusEvent.Type

/**
 * Shared by the four errors below, so that each names the session it concerns.
 */
const aboutSession = { sessionId: Schema.String, message: Schema.String }

export class SummaryNotFound extends Schema.TaggedError<SummaryNotFound>()("SummaryNotFound", aboutSession, {
  httpApiStatus: 404,
}) {}

export class SummaryUnavailable extends Schema.TaggedError<SummaryUnavailable>()("SummaryUnavailable", aboutSession, {
  httpApiStatus: 503,
}) {}

/**
 * Has the same status, 409, as `SummaryInProgress`; the tag tells them apart.
 */
export class SummaryNotFailed extends Schema.TaggedError<SummaryNotFailed>()("SummaryNotFailed", aboutSession, {
  httpApiStatus: 409,
}) {}

export class SummaryInProgress extends Schema.TaggedError<SummaryInProgress>()("SummaryInProgress", aboutSession, {
  httpApiStatus: 409,
}) {}
