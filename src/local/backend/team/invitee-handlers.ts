/*
 * Serves the invited person's side of an invitation: previewing it by its token, checking whether
 * it can be accepted, declining it and accepting it. Each handler turns the token into an open
 * invitation through `openInvitation`, and apart from the preview they also require the caller's
 * address to be the invited one. Resolving and accepting share `acceptableInvitation`, so the
 * first reports the same basic refusals before the second changes anything. The three endpoint
 * groups are served separately and exported as one list.
 */
import { Effect } from "effect"
import { AlreadyOrganizationMember, InvitationEmailMismatch } from "#web/api/team/invitation-errors.ts"
import { InvitationsAcceptGroup } from "#web/api/team/invitations-accept-group.ts"
import { InvitationsByTokenGroup } from "#web/api/team/invitations-by-token-group.ts"
import { InvitationsInviteeGroup } from "#web/api/team/invitations-invitee-group.ts"
import { normalizeEmail } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import type { World } from "../world.ts"
import { accountHoldsContent } from "./account-content.ts"
import { addToTeam, admit } from "./admission.ts"
import { openInvitation } from "./open-invitation.ts"
import { organizationNameOf } from "./organizations.ts"

/** The open invitation with this token. Fails if it was sent to somebody else. */
const callersInvitation = Effect.fnUntraced(function* (world: World, token: string) {
  const invitee = yield* world.people.caller
  const invitation = yield* openInvitation(world, world.team.invitations.byToken(token))
  // Only the caller's address is normalised here, so `invitation.email` has to be stored in
  // normalised form already.
  if (normalizeEmail(invitee.email) !== invitation.email) {
    return yield* new InvitationEmailMismatch({ invitedEmail: invitation.email, signedInEmail: invitee.email })
  }
  return { invitee, invitation }
})

const acceptableInvitation = Effect.fnUntraced(function* (world: World, token: string) {
  const { invitation, invitee } = yield* callersInvitation(world, token)
  if (invitee.organizationId === invitation.organizationId) {
    return yield* new AlreadyOrganizationMember({ message: "You're already on this team." })
  }
  // True only if the caller was removed from this very organisation. A removal from another one
  // gives false, and accepting then goes through `admit`.
  const isReinstatement = world.people.removedFrom.get(invitee.id) === invitation.organizationId
  return { invitee, invitation, isReinstatement }
})

const preview = serve(InvitationsByTokenGroup, ({ world }) => ({
  previewInvitationByToken: Effect.fnUntraced(function* ({ params }) {
    const invitation = yield* openInvitation(world, world.team.invitations.byToken(params.token))
    // A viewed invitation still counts as open, so the preview can be repeated and the token can
    // be accepted afterwards.
    invitation.state = "viewed"
    const organizationName = organizationNameOf(world, invitation.organizationId)
    return {
      organizationName,
      ownershipStatement: `${organizationName} will own your account and your work.`,
      visibilityStatement: "Your work stays private until you share it.",
    }
  }),
}))

const answer = serve(InvitationsInviteeGroup, ({ world }) => ({
  resolveInvitation: Effect.fnUntraced(function* ({ payload }) {
    const { invitee, isReinstatement } = yield* acceptableInvitation(world, payload.token)
    // A reinstatement doesn't go through `admit`, so whether the account holds content has no
    // bearing on it and is left out.
    if (isReinstatement) return { isReinstatement }
    return { isReinstatement, accountHoldsContent: accountHoldsContent(world, invitee) }
  }),
  declineInvitation: Effect.fnUntraced(function* ({ payload }) {
    const { invitation } = yield* callersInvitation(world, payload.token)
    invitation.state = "declined"
  }),
}))

const accept = serve(InvitationsAcceptGroup, ({ world }) => ({
  acceptInvitation: Effect.fnUntraced(function* ({ payload }) {
    const { invitation, invitee, isReinstatement } = yield* acceptableInvitation(world, payload.token)
    const { id: invitationId, organizationId } = invitation
    if (isReinstatement) {
      addToTeam(world, invitee, organizationId)
      return { invitationId, outcome: "reinstated" } as const
    }
    const { mergeRunId, outcome } = yield* admit(world, invitee, organizationId)
    // Spreading `false` adds no key, so `mergeRunId` is present for "merged" and absent for an
    // outcome such as "repointed".
    return { invitationId, outcome, ...(outcome === "merged" && { mergeRunId }) }
  }),
}))

export const inviteeHandlers = [preview, answer, accept]
