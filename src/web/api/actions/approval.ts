import { Schema } from "effect"

export const ApprovalDecision = Schema.Literals(["always_allow", "allow_once", "skip"])
export type ApprovalDecision = typeof ApprovalDecision.Type

export const ApprovalResolution = Schema.Literals(["run", "skip", "blocked"])
export type ApprovalResolution = typeof ApprovalResolution.Type

export const ApprovalResolvedBy = Schema.Literals(["user", "policy_change"])
export type ApprovalResolvedBy = typeof ApprovalResolvedBy.Type

export const ApprovalBlockedReason = Schema.Literals([
  "policy_off",
  "policy_absent",
  "policy_unreadable",
  "capability_missing",
])
export type ApprovalBlockedReason = typeof ApprovalBlockedReason.Type

/** Whether the held call goes to a connected tool or to one of the assistant's own. */
export const GatedCallKind = Schema.Literals(["connector", "native"])
export type GatedCallKind = typeof GatedCallKind.Type

export const CapabilityKey = Schema.Literals(["editing"])
export type CapabilityKey = typeof CapabilityKey.Type

/** Something that the connection may not do, and how the user can grant it. */
export const MissingCapability = Schema.Struct({ key: Schema.String, guidance: Schema.String })
export type MissingCapability = typeof MissingCapability.Type

export const ConfirmationPreview = Schema.Struct({
  title: Schema.String,
  fields: Schema.Array(Schema.Struct({ label: Schema.String, value: Schema.String })),
})
export type ConfirmationPreview = typeof ConfirmationPreview.Type
