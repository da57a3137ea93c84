/*
 * Turns a Microsoft refusal into what the callback page shows: guidance on the organisation's
 * approval with a way back, or a plain error text. A refusal known only from the URL is judged by
 * its kind alone. One recorded on an attempt is judged together with the approval status, and that
 * may have to load first.
 */
import type { MicrosoftDenialKind } from "#web/api/calendar/microsoft-denial.ts"
import type { MicrosoftConnectAttempt, MicrosoftOAuthStatus } from "#web/api/calendar/microsoft-oauth.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { CONNECTORS_SETTINGS_PATH } from "../../oauth/return-path.ts"
import {
  APPROVAL_REQUIRED_GUIDANCE,
  type ApprovalGuidance,
  isApprovalGuidance,
  isOrgApprovalDenial,
  OUTLOOK_APPROVAL_REQUIRED_TEXT,
  resolveApprovalGuidance,
} from "./outlook-guidance.ts"

/**
 * The `Record` type demands a text for each denial kind, so adding a kind without one fails the
 * type check.
 */
export const MICROSOFT_DENIAL_TEXTS: Readonly<Record<MicrosoftDenialKind, string>> = {
  admin_required: OUTLOOK_APPROVAL_REQUIRED_TEXT,
  approval_unclear: OUTLOOK_APPROVAL_REQUIRED_TEXT,
  unavailable: "Microsoft is temporarily unavailable. Please try again.",
  other: "Outlook Calendar sign-in didn't finish. Please try again.",
}

/** A refusal as the backend has recorded it on an attempt, or else as the page saw it in its URL. */
export type MicrosoftDenial =
  | { readonly kind: "witnessed"; readonly denialKind: MicrosoftDenialKind }
  | { readonly kind: "recorded"; readonly attempt: MicrosoftConnectAttempt }

export type DenialOutcome =
  | { readonly kind: "statement"; readonly guidance: ApprovalGuidance; readonly returnPath: string }
  | { readonly kind: "error"; readonly message: string }

/**
 * The path comes from the attempt and isn't used as it stands: one that `acceptedReturnPath` turns
 * down is replaced by the connectors settings.
 */
export const attemptReturnPath = ({ returnPath }: MicrosoftConnectAttempt): string =>
  acceptedReturnPath(returnPath) ?? CONNECTORS_SETTINGS_PATH

/** Null while the outcome depends on the organisation's approval, and that is still loading. */
export const microsoftDenialOutcome = (
  denial: MicrosoftDenial,
  status: { readonly approval: MicrosoftOAuthStatus["approval"]; readonly isInitialLoading: boolean },
): DenialOutcome | null => {
  if (denial.kind === "witnessed") {
    // There is no attempt to take a return path from, so the guidance leads back to the settings.
    return isOrgApprovalDenial(denial.denialKind)
      ? { kind: "statement", guidance: APPROVAL_REQUIRED_GUIDANCE, returnPath: CONNECTORS_SETTINGS_PATH }
      : { kind: "error", message: MICROSOFT_DENIAL_TEXTS[denial.denialKind] }
  }
  const { attempt } = denial
  // An attempt without a recorded denial counts as "other", so there is still a text to show.
  const denialKind = attempt.denial?.kind ?? "other"
  // Other kinds don't wait for the status; their outcome is worked out even while it loads.
  if (isOrgApprovalDenial(denialKind) && status.isInitialLoading) return null
  const guidance = resolveApprovalGuidance({ approval: status.approval, attempt })
  return isApprovalGuidance(guidance)
    ? { kind: "statement", guidance, returnPath: attemptReturnPath(attempt) }
    : { kind: "error", message: MICROSOFT_DENIAL_TEXTS[denialKind] }
}
