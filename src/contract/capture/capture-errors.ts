import { Schema } from "effect"
import { CaptureStartFailureReason, CaptureStartWindowSource } from "./capture-session.ts"
import { defaulted, nullWhenAbsent } from "../common/field-kinds.ts"
import { PermissionKind } from "./permissions.ts"

/** Why a stop, a pause or a resume wasn't carried out. */
const CaptureErrorReason = Schema.Literals([
  "no_active_recording",
  "already_ended",
  "already_paused",
  "transition_in_flight",
])

export const CaptureStartFailure = Schema.Struct({
  reason: CaptureStartFailureReason,
  windowIdSource: Schema.NullOr(CaptureStartWindowSource),
  msSincePreviousRecordingEnded: Schema.NullOr(Schema.Natural),
})
export type CaptureStartFailure = typeof CaptureStartFailure.Type

export class CaptureError extends Schema.TaggedError<CaptureError>()("CaptureError", {
  message: Schema.String,
  /** The status and tag of the backend's error response, if a request failed. */
  status: nullWhenAbsent(Schema.Number),
  errorTag: nullWhenAbsent(Schema.String),
  reason: nullWhenAbsent(CaptureErrorReason),
  startFailure: nullWhenAbsent(CaptureStartFailure),
}) {}

/** A stop that finds nothing to stop counts as successful. */
export const isBenignStopOfNothing = ({ reason }: Pick<CaptureError, "reason">): boolean =>
  reason === "no_active_recording" || reason === "already_ended"

/** The window of a call has closed, but the SDK didn't report that. */
export const saysWindowHasClosed = (message: string): boolean => /could not find meeting/i.test(message)

/** The recording SDK gives its reason for rejecting a stop only in the error message. */
export const sdkStopRejectionReason = (message: string): "already_ended" | null =>
  saysWindowHasClosed(message) || /not currently being recorded/i.test(message) ? "already_ended" : null

export class CapturePermissionError extends Schema.TaggedError<CapturePermissionError>()("CapturePermissionError", {
  message: Schema.String,
  permission: PermissionKind,
}) {}

export const ChatInjectionFailureReason = Schema.Literals([
  "accessibility_denied",
  "platform_unsupported",
  "zoom_not_running",
  "chat_not_open",
  "empty_message",
  "injection_in_flight",
  "injection_error",
])
export type ChatInjectionFailureReason = typeof ChatInjectionFailureReason.Type

export class ChatInjectionError extends Schema.TaggedError<ChatInjectionError>()("ChatInjectionError", {
  message: Schema.String,
  reason: ChatInjectionFailureReason,
  /** A retry may succeed. */
  transient: defaulted(Schema.Boolean, false),
}) {}
