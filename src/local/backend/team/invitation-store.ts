import { randomBytes, randomUUID } from "node:crypto"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { Invitation, InvitationStatus } from "#web/api/team/invitation.ts"
import type { StoreDeps } from "../events.ts"
import { normalizeEmail, type Person } from "../people/people-store.ts"
import { DAY_MINUTES, isoTime, MINUTE_MS } from "../time.ts"

export const INVITATION_LIFE_MS = 7 * DAY_MINUTES * MINUTE_MS

export interface SentInvitation {
  readonly id: string
  readonly token: string
  readonly organizationId: OrganizationId
  readonly invitedByUserId: UserId
  readonly email: string
  readonly createdAt: number
  expiresAt: number
  /** The admin who last sent the invitation. The link works only as long as they are an admin. */
  senderId: UserId
  /** "expired" is never stored, but computed by `statusOf`. */
  state: Exclude<InvitationStatus, "expired">
}

export interface InvitationMail {
  readonly to: string
  /** The path of the link, without the web app's origin. */
  readonly path: string
}

export const makeInvitationStore = ({ now, publish }: StoreDeps) => {
  const invitations: Array<SentInvitation> = []
  const outbox: Array<InvitationMail> = []

  const statusOf = ({ expiresAt, state }: SentInvitation): InvitationStatus =>
    (state === "pending" || state === "viewed") && expiresAt <= now() ? "expired" : state

  const isOpen = (invitation: SentInvitation): boolean => ["pending", "viewed"].includes(statusOf(invitation))

  const mail = ({ email, token }: SentInvitation): void => {
    const event = { to: email, path: `/invite/${token}` }
    outbox.push(event)
    publish({ to: email, stream: "mails", event })
  }

  return {
    /** Oldest first. */
    all: invitations,
    /** All invitation e-mails, oldest first. */
    outbox: outbox as ReadonlyArray<InvitationMail>,
    statusOf,
    isOpen,
    openTo: (organizationId: OrganizationId, email: string): ReadonlyArray<SentInvitation> =>
      invitations.filter(
        (each) => each.organizationId === organizationId && each.email === normalizeEmail(email) && isOpen(each),
      ),
    byToken: (token: string): SentInvitation | undefined => invitations.find((each) => each.token === token),

    /** The invitation as admins see it. Must not include the token. */
    toWire: (invitation: SentInvitation): Invitation => {
      const { createdAt, email, expiresAt, id, invitedByUserId, organizationId } = invitation
      const times = { createdAt: isoTime(createdAt), expiresAt: isoTime(expiresAt) }
      return { id, organizationId, invitedByUserId, email, status: statusOf(invitation), ...times }
    },

    send: (admin: Person, email: string, createdAt = now()): SentInvitation => {
      const invitation: SentInvitation = {
        id: randomUUID(),
        token: randomBytes(32).toString("base64url"),
        organizationId: admin.organizationId,
        invitedByUserId: admin.id,
        senderId: admin.id,
        email: normalizeEmail(email),
        state: "pending",
        createdAt,
        expiresAt: createdAt + INVITATION_LIFE_MS,
      }
      invitations.push(invitation)
      mail(invitation)
      return invitation
    },

    /** Sends the same link again, so that the link in the earlier e-mail keeps working. */
    resend: (invitation: SentInvitation, admin: Person): void => {
      Object.assign(invitation, { senderId: admin.id, expiresAt: now() + INVITATION_LIFE_MS })
      mail(invitation)
    },
  }
}
