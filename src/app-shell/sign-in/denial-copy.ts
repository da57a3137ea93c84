import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import {
  MICROSOFT_SIGNIN_UNAVAILABLE_MESSAGE,
  PROVIDER_UNAVAILABLE_REASON,
  SIGNIN_OPTION_UNAVAILABLE_MESSAGE,
} from "#web/api/account/desktop-sign-in.ts"
import { type MicrosoftDenialKind, microsoftDenialKind } from "#web/api/calendar/microsoft-denial.ts"

export const AUTH_ERROR_COPY = {
  admin_required: `Your organization requires an administrator to approve ${PRODUCT_NAME}. Ask your IT team to allow ${PRODUCT_NAME}, or try a different account.`,
  // The next sign-in does without the calendar.
  organization_approval_outlook: `Sign-in didn't finish: ${PRODUCT_NAME} couldn't get access to your Outlook calendar. Try again to continue without it.`,
  approval_unclear: `Sign-in didn't finish: the permission screen was declined, or your organization requires an administrator to approve ${PRODUCT_NAME}. Try again, or ask your IT team whether ${PRODUCT_NAME} is allowed.`,
  unavailable: "Microsoft sign-in is temporarily unavailable. Try again in a few minutes.",
  interaction_required:
    "Your sign-in needs another step that didn't finish. Try again and complete every prompt in your browser.",
  policy_blocked: `Your organization may be blocking this sign-in. Ask your IT team to allow ${PRODUCT_NAME}, or try a different account.`,
  cancelled: "Sign-in was cancelled. Try again when you're ready.",
  fallback: "Authentication failed. Please try again.",
} as const

export interface DenialContext {
  readonly surface: "web_tab" | "desktop"
  readonly outlookCalendarRequested: boolean
}

export interface Denial {
  readonly denialKind: MicrosoftDenialKind | null
  readonly copy: string
}

/** The identity service has no code for an unverified e-mail address; it only says so in its description. */
export const asksToVerify = (text: string | null | undefined): boolean => /verify/i.test(text ?? "")

export const needsApproval = (kind: MicrosoftDenialKind | null): boolean =>
  kind === "admin_required" || kind === "approval_unclear"

const plainCopy = (error: string, description: string | null, surface: DenialContext["surface"]): string => {
  if (error === "interaction_required") return AUTH_ERROR_COPY.interaction_required
  if (error === "access_denied") {
    if (!description) return AUTH_ERROR_COPY.cancelled
    return /organization|polic/i.test(description) ? AUTH_ERROR_COPY.policy_blocked : description
  }
  if (surface === "desktop") return description || AUTH_ERROR_COPY.fallback
  return description ? `${error}: ${description}` : error
}

/**
 * Explains why the identity service refused a sign-in. The text may come from a link, so it is only ever rendered as
 * plain text.
 */
export const denialCopy = (
  error: string,
  description: string | null,
  context: DenialContext = { surface: "web_tab", outlookCalendarRequested: false },
): Denial => {
  if (error === PROVIDER_UNAVAILABLE_REASON) {
    const isMicrosoft = description === MICROSOFT_SIGNIN_UNAVAILABLE_MESSAGE
    return { denialKind: null, copy: isMicrosoft ? description : SIGNIN_OPTION_UNAVAILABLE_MESSAGE }
  }
  const denialKind = microsoftDenialKind(error, description)
  if (denialKind === null || denialKind === "other") {
    return { denialKind, copy: plainCopy(error, description, context.surface) }
  }
  const isAboutOutlook = needsApproval(denialKind) && context.outlookCalendarRequested
  return { denialKind, copy: AUTH_ERROR_COPY[isAboutOutlook ? "organization_approval_outlook" : denialKind] }
}
