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

/** The user will be offered the address to click, so only a web address is passed on. */
export const toForceUpgradeDetails = (
  appVersion: string,
  { message, minimumVersion = "", updateUrl }: UpgradeRequiredBody,
): ForceUpgradePayload => ({
  appVersion,
  minimumVersion,
  ...(updateUrl !== undefined && validateUrl(updateUrl).valid && { updateUrl }),
  ...(message !== undefined && { message }),
})
