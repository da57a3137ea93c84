import { Schema } from "effect"
import { validateUrl } from "../common/url.ts"

export const UPGRADE_REQUIRED_STATUS = 426

export const UpgradeRequiredBody = Schema.Struct({
  minimumVersion: Schema.optionalKey(Schema.String),
  updateUrl: Schema.optionalKey(Schema.String),
  message: Schema.optionalKey(Schema.String),
})
export type UpgradeRequiredBody = typeof UpgradeRequiredBody.Type

export const ForceUpgradePayload = Schema.Struct({
  ...UpgradeRequiredBody.fields,
  appVersion: Schema.String,
  minimumVersion: Schema.String,
})
export type ForceUpgradePayload = typeof ForceUpgradePayload.Type

/** The web app shows `updateUrl` as a link, so anything but an http(s) URL is dropped. */
export const toForceUpgradeDetails = (
  appVersion: string,
  { message, minimumVersion = "", updateUrl }: UpgradeRequiredBody,
): ForceUpgradePayload => ({
  appVersion,
  minimumVersion,
  ...(updateUrl !== undefined && validateUrl(updateUrl).valid && { updateUrl }),
  ...(message !== undefined && { message }),
})
