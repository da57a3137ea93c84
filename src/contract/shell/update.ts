/*
 * Schemas for updating the app: what is known of an update, and the answers to attempts to install
 * or retry it. The statuses are closed sets of literals, so a new one fails to decode until it is
 * added here.
 */
import { Schema } from "effect"
import { NullableText } from "../common/field-kinds.ts"

/** For a staged download, only the version is known and the other fields are empty. */
export const UpdateInfo = Schema.Struct({
  version: Schema.String,
  releaseNotes: Schema.String,
  downloadUrl: Schema.String,
})
export type UpdateInfo = typeof UpdateInfo.Type

export const UpdateTestEmitPayload = Schema.Struct({
  event: Schema.Literals(["checking", "downloading", "up-to-date", "ready"]),
})
export type UpdateTestEmitPayload = typeof UpdateTestEmitPayload.Type

export const UpdateInstallResponse = Schema.Struct({
  status: Schema.Literals(["installing", "check-requested", "recording-active"]),
})
export type UpdateInstallResponse = typeof UpdateInstallResponse.Type

export const UpdateRetryInstallResponse = Schema.Struct({ status: Schema.Literals(["retrying", "unavailable"]) })
export type UpdateRetryInstallResponse = typeof UpdateRetryInstallResponse.Type

export const UpdatePermissionBlockedResponse = Schema.Struct({ blocked: Schema.Boolean })
export type UpdatePermissionBlockedResponse = typeof UpdatePermissionBlockedResponse.Type

/**
 * Shares only `recording-active` with `UpdateInstallResponse`, so code that handles the statuses
 * of one doesn't cover the other.
 */
export const UpdateManagedInstallResponse = Schema.Struct({
  status: Schema.Literals(["started", "recording-active", "in-flight", "unavailable"]),
})
export type UpdateManagedInstallResponse = typeof UpdateManagedInstallResponse.Type

export const UpdateMode = Schema.Literals(["auto-stage", "managed-install"])
export type UpdateMode = typeof UpdateMode.Type

/**
 * `mode` may be null but not absent, because `Schema.NullOr` accepts the value null, not a missing
 * key.
 */
export const UpdateAvailableGetResponse = Schema.Struct({
  mode: Schema.NullOr(UpdateMode),
  version: NullableText,
  stagedVersion: NullableText,
})
export type UpdateAvailableGetResponse = typeof UpdateAvailableGetResponse.Type
