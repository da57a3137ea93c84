import { Schema } from "effect"

export const MicrosoftDenialKind = Schema.Literals(["admin_required", "approval_unclear", "unavailable", "other"])
export type MicrosoftDenialKind = typeof MicrosoftDenialKind.Type

const ADMIN_CODES = new Set(["AADSTS90094", "AADSTS90095"])
/** Microsoft returns these codes both when the user declined and when the user isn't allowed to consent. */
const UNCLEAR_CODES = new Set(["AADSTS65001", "AADSTS65004"])

const errorCodeOf = (description: string | null): string | undefined => description?.match(/AADSTS\d+/)?.[0]

export const classifyMicrosoftConsentError = (error: string, description: string | null): MicrosoftDenialKind => {
  const code = errorCodeOf(description)
  if ((code && ADMIN_CODES.has(code)) || error === "consent_required" || error === "interaction_required") {
    return "admin_required"
  }
  if (error === "access_denied" && (!code || UNCLEAR_CODES.has(code))) return "approval_unclear"
  return error === "temporarily_unavailable" ? "unavailable" : "other"
}

/** For a sign-in, which may have used another provider: only one of Microsoft's error codes identifies it. */
export const microsoftDenialKind = (error: string, description: string | null): MicrosoftDenialKind | null =>
  error === "interaction_required" || !errorCodeOf(description)
    ? null
    : classifyMicrosoftConsentError(error, description)
