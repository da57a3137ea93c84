import { Schema } from "effect"
import { NullableText } from "../common/field-kinds.ts"
import { BotSessionId } from "../common/identifiers.ts"
import { CallPlatform } from "../meetings/meeting-platform.ts"
import { Platform } from "./permissions.ts"

/** "stopping": a stop was asked for and isn't confirmed yet. */
export const CaptureSessionState = Schema.Literals(["capturing", "paused", "stopping", "stopped"])
export type CaptureSessionState = typeof CaptureSessionState.Type

export const DesktopCaptureMode = Schema.Literals(["raw_media", "local", "unreported"])
export type DesktopCaptureMode = typeof DesktopCaptureMode.Type

/** A meeting window that the SDK detected, or a recording of the desktop's audio prepared in its place. */
export const CaptureStartWindowSource = Schema.Literals(["detected", "audio_fallback"])
export type CaptureStartWindowSource = typeof CaptureStartWindowSource.Type

export const CaptureStartFailureReason = Schema.Literals([
  "timeout",
  "window_mismatch",
  "prepare_failed",
  "refused",
  "upload_token_failed",
])
export type CaptureStartFailureReason = typeof CaptureStartFailureReason.Type

export const StopReason = Schema.Literals([
  "manual_stop",
  "meeting_ended",
  "unexpected_capture_stopped",
  "suspend",
  "session_not_active",
  "permission_revoked",
])
export type StopReason = typeof StopReason.Type

export const MeetingContext = Schema.Struct({
  calendarEventId: NullableText,
  meetingLink: NullableText,
  title: NullableText,
})
export type MeetingContext = typeof MeetingContext.Type

/** One recording on this machine. It is published again after every change. */
export const CaptureSession = Schema.Struct({
  /** The recording id that came with the upload token. */
  id: Schema.String,
  startedAt: Schema.Date,
  meetingContext: Schema.NullOr(MeetingContext),
  state: CaptureSessionState,
  activeBackendSessionId: Schema.optionalKey(Schema.NullOr(BotSessionId)),
  captureMode: Schema.optionalKey(DesktopCaptureMode),
  captureWindowSource: Schema.optionalKey(CaptureStartWindowSource),
})
export type CaptureSession = typeof CaptureSession.Type

type CaptureReportFields = Pick<CaptureSession, "captureMode" | "captureWindowSource">

/** Picks these fields for a copy of the session. Absent fields are left out, not set to undefined. */
export const captureReportFieldsOf = ({
  captureMode,
  captureWindowSource,
}: CaptureReportFields): CaptureReportFields => ({
  ...(captureMode && { captureMode }),
  ...(captureWindowSource && { captureWindowSource }),
})

export const ServerReachability = Schema.Struct({ serverUnreachable: Schema.Boolean })
export type ServerReachability = typeof ServerReachability.Type

/** Before the first capture, the payload holds only the reachability flag. */
export const CaptureStateChangedPayload = Schema.Union([
  Schema.Struct({ ...CaptureSession.fields, ...ServerReachability.fields }),
  ServerReachability,
])
export type CaptureStateChangedPayload = typeof CaptureStateChangedPayload.Type

export const CaptureResult = Schema.Struct({
  sessionId: Schema.String,
  /** In milliseconds. */
  duration: Schema.Number,
  transcriptAvailable: Schema.Boolean,
})
export type CaptureResult = typeof CaptureResult.Type

export const CallEndedPayload = Schema.Struct({
  meetingLink: NullableText,
  reason: StopReason,
  startedAt: Schema.NullOr(Schema.Date),
  endedAt: Schema.Date,
})
export type CallEndedPayload = typeof CallEndedPayload.Type

export const RecordingCaptureContext = Schema.Struct({
  captureMode: Schema.NullOr(DesktopCaptureMode),
  captureWindowSource: Schema.NullOr(CaptureStartWindowSource),
  meetingPlatform: Schema.NullOr(CallPlatform),
  desktopAppVersion: NullableText,
  recordingSdkVersion: NullableText,
  osPlatform: Schema.NullOr(Platform),
  osVersion: NullableText,
  cpuArch: NullableText,
})
export type RecordingCaptureContext = typeof RecordingCaptureContext.Type
