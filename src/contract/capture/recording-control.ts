import { Schema } from "effect"
import { NullableText } from "../common/field-kinds.ts"

export const ManualCaptureSession = Schema.Struct({ sessionId: Schema.String, threadId: NullableText })
export type ManualCaptureSession = typeof ManualCaptureSession.Type

export const RecordingTransitionFailureReason = Schema.Literals([
  "no_active_recording",
  "already_paused",
  "transition_in_flight",
  "sdk_error",
])
export type RecordingTransitionFailureReason = typeof RecordingTransitionFailureReason.Type

/** The answer to a pause or a resume. */
export const RecordingTransitionResult = Schema.Union([
  Schema.Struct({ ok: Schema.Literal(true) }),
  Schema.Struct({ ok: Schema.Literal(false), reason: RecordingTransitionFailureReason, message: Schema.String }),
])
export type RecordingTransitionResult = typeof RecordingTransitionResult.Type

/** The calendar events whose calls are transcribed as soon as the user joins. */
export const RequestedMeetings = Schema.Array(Schema.String)
export type RequestedMeetings = typeof RequestedMeetings.Type

export const ConsentBannerSetPayload = Schema.Struct({ visible: Schema.Boolean })
export type ConsentBannerSetPayload = typeof ConsentBannerSetPayload.Type

export const CaptureLevelPayload = Schema.Struct({
  level: Schema.Finite.check(Schema.isBetween({ minimum: 0, maximum: 1 })),
})
export type CaptureLevelPayload = typeof CaptureLevelPayload.Type

export const VoiceModeStateChangedPayload = Schema.Struct({ active: Schema.Boolean })
export type VoiceModeStateChangedPayload = typeof VoiceModeStateChangedPayload.Type

export const RecordingConfigSetPayload = Schema.Struct({
  recordingEnabled: Schema.Boolean,
  killSwitchMessage: NullableText,
})
export type RecordingConfigSetPayload = typeof RecordingConfigSetPayload.Type
