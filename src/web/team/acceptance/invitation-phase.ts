import { InvitationAlreadyResolved, InvitationEmailMismatch } from "#web/api/team/invitation-errors.ts"
import type { AcceptResult, InvitationStatus } from "#web/api/team/invitation.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

export type ResolvedStatus = "accepted" | "declined" | "revoked"
export type DormantStatus = ResolvedStatus | "expired"

/** Why this account can do nothing with the invitation. */
export type InvitationGate =
  | { readonly kind: "mismatch"; readonly invitedEmail: string; readonly signedInEmail: string }
  | { readonly kind: "member" }
  | { readonly kind: "dormant"; readonly status: DormantStatus }

export type InvitationPhase =
  | { readonly kind: "idle" | "accepting" | "declining" | "mergeRefused" }
  | ({ readonly kind: "accepted" } & AcceptResult)
  | { readonly kind: "gate"; readonly state: InvitationGate }
  | { readonly kind: "refused"; readonly message: string }

export const IDLE_INVITATION_PHASE: InvitationPhase = { kind: "idle" }

export const INVITATION_GONE_MESSAGE =
  "This invitation no longer exists. Ask the person who invited you to send a new one."
export const INVITATION_UNUSABLE_MESSAGE = "This invitation can't be used right now. Ask the person who invited you."

export const isResolvedInvitationStatus = (status: InvitationStatus): status is ResolvedStatus =>
  status === "accepted" || status === "declined" || status === "revoked"

export const invitationGateOf = (error: unknown): InvitationGate | null => {
  if (error instanceof InvitationEmailMismatch) {
    return { kind: "mismatch", invitedEmail: error.invitedEmail, signedInEmail: error.signedInEmail }
  }
  if (error instanceof InvitationAlreadyResolved && isResolvedInvitationStatus(error.status)) {
    return { kind: "dormant", status: error.status }
  }
  if (errorTagOf(error) === "InvitationExpired") return { kind: "dormant", status: "expired" }
  return errorTagOf(error) === "AlreadyOrganizationMember" ? { kind: "member" } : null
}

type Messages = Readonly<Record<string, string>>

const LINK_REFUSALS: Messages = {
  InvitationNotFound: INVITATION_GONE_MESSAGE,
  InvitationLinkUnavailable: INVITATION_UNUSABLE_MESSAGE,
  AccessEndedRefusal: INVITATION_UNUSABLE_MESSAGE,
}

const ACCEPT_REFUSALS: Messages = {
  ...LINK_REFUSALS,
  RemovedIdentityRefused: "This account can't join this team.",
  AlreadyOnAnotherTeam: "You're already on another team. Nothing about your account changed.",
  AdmissionInFlightBlocked: "Another change to your account is in progress. Try again in a minute.",
  LastAdminDepartureBlocked: "You're the last admin of your current team. Add another admin first.",
  InvitationRateLimitExceeded: "Too many attempts. Wait a minute, then accept again.",
}

const DECLINE_REFUSALS: Messages = {
  ...LINK_REFUSALS,
  InvitationRateLimitExceeded: "Too many attempts. Wait a minute, then decline again.",
}

const failureState = (error: unknown, messages: Messages, fallback: string): InvitationPhase => {
  const state = invitationGateOf(error)
  return state ? { kind: "gate", state } : { kind: "refused", message: messages[errorTagOf(error) ?? ""] ?? fallback }
}

export const acceptFailureState = (error: unknown): InvitationPhase =>
  errorTagOf(error) === "MergeRefused"
    ? { kind: "mergeRefused" }
    : failureState(error, ACCEPT_REFUSALS, "Couldn't accept the invitation. Try again.")

export const declineFailureState = (error: unknown): InvitationPhase =>
  failureState(error, DECLINE_REFUSALS, "Couldn't decline the invitation. Try again.")

export const invitationRefusalMessage = (phase: InvitationPhase): string | null => {
  if (phase.kind === "refused") return phase.message
  return phase.kind === "mergeRefused" ? "Nothing changed. Accept again once the merge can run." : null
}
