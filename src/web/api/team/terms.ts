import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"

export const MAX_SIGNER_NAME_LENGTH = 100

export const TermsStatus = Schema.Struct({ accepted: Schema.Boolean, acceptedAt: NullableText })
export type TermsStatus = typeof TermsStatus.Type

export const TermsAcceptance = Schema.Struct({
  id: Schema.String,
  organizationId: Schema.String,
  userId: Schema.String,
  acceptedAt: Schema.String,
  signerName: Schema.String,
  signerEmail: Schema.String,
  /** The record in the outside signature system. */
  externalRecordId: NullableText,
  externalSyncStatus: Schema.String,
})
export type TermsAcceptance = typeof TermsAcceptance.Type
