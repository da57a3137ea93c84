import { Schema } from "effect"
import { AdmissionOutcome } from "./admission.ts"

export const InvitationStatus = Schema.Literals(["pending", "viewed", "accepted", "declined", "revoked", "expired"])
export type InvitationStatus = typeof InvitationStatus.Type

export const Invitation = Schema.Struct({
  id: Schema.String,
  organizationId: Schema.String,
  invitedByUserId: Schema.String,
  email: Schema.String,
  status: InvitationStatus,
  createdAt: Schema.String,
  expiresAt: Schema.String,
})
export type Invitation = typeof Invitation.Type

/** The invitee's page shows the statements unchanged. */
export const InvitationPreview = Schema.Struct({
  organizationName: Schema.String,
  ownershipStatement: Schema.String,
  visibilityStatement: Schema.String,
})
export type InvitationPreview = typeof InvitationPreview.Type

/** The secret of an invitation's link. */
export const InvitationToken = Schema.Struct({ token: Schema.String })
export type InvitationToken = typeof InvitationToken.Type

/** What accepting would do: a removed member returns, or an account joins that may already have content. */
export const InvitationResolution = Schema.Union([
  Schema.Struct({ isReinstatement: Schema.Literal(true) }),
  Schema.Struct({ isReinstatement: Schema.Literal(false), accountHoldsContent: Schema.Boolean }),
])
export type InvitationResolution = typeof InvitationResolution.Type

export const AcceptResult = Schema.Struct({
  invitationId: Schema.String,
  outcome: AdmissionOutcome,
  mergeRunId: Schema.optionalKey(Schema.String),
})
export type AcceptResult = typeof AcceptResult.Type
