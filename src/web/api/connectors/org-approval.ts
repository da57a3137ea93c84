import { Schema } from "effect"
import { nonEmptyTextUpTo, textUpTo } from "#contract/common/field-kinds.ts"

/** The state of an administrator's approval of a connector for the whole organisation. */
export const OrgApprovalState = Schema.Literals(["none", "requested", "reported", "declined", "confirmed"])
export type OrgApprovalState = typeof OrgApprovalState.Type

/** The link that an administrator opens to approve the connector. */
export const ApprovalLink = Schema.Struct({ approvalLink: Schema.String })
export type ApprovalLink = typeof ApprovalLink.Type

export const MAX_OUTCOME_DESCRIPTION_LENGTH = 2048

/** The query parameters that the identity platform added to the redirect after the approval. */
export const OrgApprovalOutcomeInput = Schema.Struct({
  state: nonEmptyTextUpTo(1024),
  adminConsent: Schema.optionalKey(textUpTo(64)),
  tenant: Schema.optionalKey(textUpTo(256)),
  error: Schema.optionalKey(textUpTo(512)),
  errorDescription: Schema.optionalKey(textUpTo(MAX_OUTCOME_DESCRIPTION_LENGTH)),
})
export type OrgApprovalOutcomeInput = typeof OrgApprovalOutcomeInput.Type
