/*
 * Lets admins send, resend and revoke their team's invitations, and lets every member list them.
 * Creating and resending share one check of the invitee and the mail limit, while resending and
 * revoking share one lookup that is confined to the caller's organisation. Invitations leave
 * through `toWire`, which omits the token.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import {
  INVITATION_ALREADY_OPEN_MESSAGE,
  InvitationAlreadyOpen,
  InvitationCreateFailed,
  InvitationForbidden,
  InvitationRateLimitExceeded,
  INVITEE_ALREADY_MEMBER_MESSAGE,
  InviteeAlreadyMember,
  InviteeAlreadyOnTeam,
} from "#web/api/team/invitation-errors.ts"
import { InvitationsGroup } from "#web/api/team/invitations-group.ts"
import { normalizeEmail } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import { MINUTE_MS } from "../time.ts"
import { openInvitation } from "./open-invitation.ts"
import { callingAdmin, isTeam } from "./organizations.ts"
import { makeRateLimit } from "./rate-limit.ts"

export const MAILS_PER_HOUR = 20
const EMAIL_ADDRESS = /^[^\s@\p{Cc}]{1,64}@[a-z\d-]+(?:\.[a-z\d-]+)+$/u

/** The endpoints with which admins manage invitations. */
export const invitationHandlers = serve(InvitationsGroup, ({ world }) => {
  const { invitations } = world.team
  const admin = callingAdmin(world, new InvitationForbidden({ message: "Only team admins can manage invitations." }))
  // One count for the whole organisation, shared by its admins and by new and repeated mails.
  const mayMail = makeRateLimit(world.now, MAILS_PER_HOUR, 60 * MINUTE_MS)
  const invitationsOf = (organizationId: string) =>
    invitations.all.filter((each) => each.organizationId === organizationId)

  const checkMail = Effect.fnUntraced(function* (organizationId: string, email: string) {
    const invitee = world.people.byEmail(email)
    // Someone with an account but no team can still be invited, because their organisation isn't a
    // team.
    if (invitee && isTeam(world, invitee.organizationId)) {
      return yield* new InviteeAlreadyOnTeam({ message: "This person is already on a team." })
    }
    // Comes after the check of the invitee, so that an address that can't be invited doesn't use
    // up the allowance.
    if (!mayMail(organizationId)) return yield* new InvitationRateLimitExceeded({ message: "Too many invitations." })
  })

  const adminAndInvitation = Effect.fnUntraced(function* (invitationId: string) {
    const caller = yield* admin
    // Searches only the caller's organisation, so another team's invitation is undefined here,
    // just like an unknown id.
    const found = invitationsOf(caller.organizationId).find(({ id }) => id === invitationId)
    return { caller, invitation: yield* openInvitation(world, found) }
  })

  return {
    createInvitation: Effect.fnUntraced(function* ({ payload }) {
      const caller = yield* admin
      const email = normalizeEmail(payload.email)
      if (!EMAIL_ADDRESS.test(email)) {
        return yield* new InvitationCreateFailed({ message: "Enter a valid email address." })
      }
      // Must come before `checkMail`, which would report a member of this team with the more
      // general error for being on a team.
      if (world.people.byEmail(email)?.organizationId === caller.organizationId) {
        return yield* new InviteeAlreadyMember({ message: INVITEE_ALREADY_MEMBER_MESSAGE })
      }
      // Expired and revoked invitations don't count as open, so the same address can then be
      // invited again with a new token.
      if (invitations.openTo(caller.organizationId, email).length > 0) {
        return yield* new InvitationAlreadyOpen({ message: INVITATION_ALREADY_OPEN_MESSAGE })
      }
      yield* checkMail(caller.organizationId, email)
      return invitations.toWire(invitations.send(caller, email))
    }),

    // Available to all members.
    listInvitations: () =>
      Effect.map(CurrentUser, ({ organizationId }) => invitationsOf(organizationId).map(invitations.toWire)),

    resendInvitation: Effect.fnUntraced(function* ({ params }) {
      const { caller, invitation } = yield* adminAndInvitation(params.invitationId)
      // Checked again because the invitee may have joined a team since the first mail.
      yield* checkMail(caller.organizationId, invitation.email)
      // Changes the stored record in place: the caller becomes the sender, and the seven days
      // start again from now. The reply below therefore shows the new expiry.
      invitations.resend(invitation, caller)
      return invitations.toWire(invitation)
    }),

    revokeInvitation: Effect.fnUntraced(function* ({ params }) {
      const { invitation } = yield* adminAndInvitation(params.invitationId)
      // The record stays in the store, so members still see it in the list as revoked.
      invitation.state = "revoked"
      return invitations.toWire(invitation)
    }),
  }
})
