/*
 * Turns the result of an invitation lookup into either the open invitation or a typed failure, so
 * that handlers can pass a lookup straight in without checking for `undefined`.
 */
import { Effect } from "effect"
import { InvitationAlreadyResolved, InvitationExpired, InvitationNotFound } from "#web/api/team/invitation-errors.ts"
import type { World } from "../world.ts"
import type { SentInvitation } from "./invitation-store.ts"

/** Returns the invitation if it is open. Otherwise fails with the reason. */
export const openInvitation = Effect.fnUntraced(function* (world: World, invitation: SentInvitation | undefined) {
  if (!invitation) return yield* new InvitationNotFound({ invitationId: "" })
  const { invitations } = world.team
  if (invitations.isOpen(invitation)) return invitation
  const [invitationId, status] = [invitation.id, invitations.statusOf(invitation)]
  if (status === "expired") return yield* new InvitationExpired({ invitationId })
  // What is left here is neither open nor expired, for example "accepted", and the status tells
  // the caller which.
  return yield* new InvitationAlreadyResolved({ invitationId, status })
})
