import type { ToastRequest } from "#design-system/toasts/use-global-toast.ts"
import { INVITATION_ALREADY_OPEN_MESSAGE, INVITEE_ALREADY_MEMBER_MESSAGE } from "#web/api/team/invitation-errors.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { taggedErrorMessage } from "#web/base/tagged-error-message.ts"

export const INVITATION_SEND_LIMIT_MESSAGE = "You've reached the invitation send limit. Try again later."

export const ALREADY_ON_A_TEAM_TOAST: ToastRequest = {
  variant: "error",
  title: "Already on a team",
  description: "This person is already on a team and can't be invited.",
}

const FIXED_MESSAGES = new Map<string | null, string>([
  ["InvitationRateLimitExceeded", INVITATION_SEND_LIMIT_MESSAGE],
  ["InvitationAlreadyOpen", INVITATION_ALREADY_OPEN_MESSAGE],
  ["InviteeAlreadyMember", INVITEE_ALREADY_MEMBER_MESSAGE],
  ["InvitationNotFound", "This invitation no longer exists."],
  ["InvitationAlreadyResolved", "This invitation has already been answered or revoked."],
  ["InvitationExpired", "This invitation has expired."],
])

const WITH_OWN_MESSAGE = ["InvitationForbidden", "RoleCheckFailed", "InvitationCreateFailed", "InvitationResendFailed"]

export type InvitationFailure =
  | { readonly kind: "inline"; readonly message: string }
  | { readonly kind: "toast"; readonly toast: ToastRequest }

export const invitationErrorMessage = (error: unknown, fallback: string): InvitationFailure => {
  const tag = errorTagOf(error)
  if (tag === "InviteeAlreadyOnTeam") return { kind: "toast", toast: ALREADY_ON_A_TEAM_TOAST }
  return { kind: "inline", message: FIXED_MESSAGES.get(tag) ?? taggedErrorMessage(error, WITH_OWN_MESSAGE) ?? fallback }
}
