import { readPendingInviteToken } from "#web/account/pending-invite-token.ts"
import { isPastOnboarding } from "#web/account/use-onboarding-status.ts"
import type { SignedInUser } from "#web/api/account/signed-in-user.ts"

/** Without their invitation, an invited newcomer would go through the onboarding as somebody without a team. */
export const homePathOf = (user: SignedInUser): string =>
  !isPastOnboarding(user) && readPendingInviteToken() !== null ? "/invite" : "/home"
