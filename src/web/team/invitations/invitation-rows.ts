import type { Invitation, InvitationStatus } from "#web/api/team/invitation.ts"
import type { MemberRow as Member } from "#web/api/team/membership.ts"
import type { ContributedRow } from "../members/member-rows.ts"
import { formatSentAgo } from "../relative-time.ts"

export const INVITATION_STATUS_BUCKET: Record<InvitationStatus, ContributedRow["status"] | null> = {
  pending: "invited",
  viewed: "invited",
  expired: "not-accepted",
  accepted: null,
  declined: null,
  revoked: null,
}

const addressOf = ({ email }: { readonly email: string | null }) => email?.trim().toLowerCase()

/**
 * Every open invitation, and the latest expired one of each address that is neither invited again nor a member's. That of
 * somebody who has just joined may still be listed as open.
 */
export const invitationRows = (
  invitations: ReadonlyArray<Invitation>,
  members: ReadonlyArray<Member>,
  now = Date.now(),
): ReadonlyArray<Omit<ContributedRow, "actions">> => {
  const open = invitations.filter(({ status }) => INVITATION_STATUS_BUCKET[status] === "invited")
  const joined = new Set(members.filter(({ status }) => status === "active").map(addressOf))
  const taken = new Set([...members, ...open].map(addressOf))
  const latestExpired = new Map<string | undefined, Invitation>()
  for (const invitation of invitations.filter(({ status }) => status === "expired")) {
    const held = latestExpired.get(addressOf(invitation))
    if (!held || Date.parse(invitation.createdAt) > Date.parse(held.createdAt)) {
      latestExpired.set(addressOf(invitation), invitation)
    }
  }

  return invitations.flatMap((invitation) => {
    const { createdAt, email, id, invitedByUserId } = invitation
    const status = INVITATION_STATUS_BUCKET[invitation.status]
    const address = addressOf(invitation)
    if (status === null || joined.has(address)) return []
    if (status === "not-accepted" && (taken.has(address) || latestExpired.get(address) !== invitation)) return []
    const inviter = members.find(({ userId }) => userId === invitedByUserId)
    const inviterName = inviter?.displayName || inviter?.email
    const when = formatSentAgo(createdAt, now)
    const text = inviterName ? `Invited by ${inviterName} · ${when}` : `Sent ${when}`
    return [{ key: id, email, status, invitation: text, sentAt: createdAt }]
  })
}
