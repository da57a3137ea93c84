import { Schema } from "effect"

export const RawMediaPlatform = Schema.Literals(["zoom", "teams", "meet"])
export type RawMediaPlatform = typeof RawMediaPlatform.Type

export const RawMediaStatus = Schema.Literals(["granted", "not_requested", "denied", "not_installed", "error"])
export type RawMediaStatus = typeof RawMediaStatus.Type

export const RawMediaSetupRefusal = Schema.Literals([
  "unsupported_platform",
  "recording_active",
  "meeting_in_progress",
  "setup_in_progress",
  "sdk_unavailable",
  "setup_unanswered",
  "not_enabled",
  "rejected_request",
])
export type RawMediaSetupRefusal = typeof RawMediaSetupRefusal.Type

export const RawMediaStatuses = Schema.Struct({ zoom: RawMediaStatus, teams: RawMediaStatus, meet: RawMediaStatus })
export type RawMediaStatuses = typeof RawMediaStatuses.Type

export const RawMediaStatusChangedPayload = Schema.Struct({ platform: RawMediaPlatform, status: RawMediaStatus })
export type RawMediaStatusChangedPayload = typeof RawMediaStatusChangedPayload.Type

/** The platform whose setup is in progress. */
export const RawMediaSetupLock = Schema.Struct({ holder: Schema.NullOr(RawMediaPlatform) })
export type RawMediaSetupLock = typeof RawMediaSetupLock.Type

export const RawMediaSetupRequest = Schema.Struct({ platform: RawMediaPlatform })
export type RawMediaSetupRequest = typeof RawMediaSetupRequest.Type

export const RawMediaSetupResponse = Schema.Union([
  Schema.Struct({ status: Schema.Literal("ok") }),
  Schema.Struct({ status: Schema.Literal("refused"), reason: RawMediaSetupRefusal }),
])
export type RawMediaSetupResponse = typeof RawMediaSetupResponse.Type
