import { Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"
import { knownOr, NullableText } from "#contract/common/field-kinds.ts"
import { OrgApprovalState } from "./org-approval.ts"

export const VerifyOutcome = Schema.Literals(["healthy", "needs_reauth", "transient_error", "not_connected"])
export type VerifyOutcome = typeof VerifyOutcome.Type

/** Whether the organisation has entered its own client credentials. */
export const OrganizationCredentialSource = Schema.Literals(["organization", "missing", "unavailable"])
export type OrganizationCredentialSource = typeof OrganizationCredentialSource.Type

interface StatusFlags {
  readonly connected: boolean
  readonly needsReauth: boolean
  readonly requiresOrganizationApproval: boolean
  readonly organizationApprovalAvailable: boolean
}

/** The invariants of every variant of a connector's status. The error message names the record. */
export const statusInvariants = (record: string) =>
  Schema.makeFilter<StatusFlags>((status) => {
    if (status.connected && status.needsReauth) return `${record}: connected and needsReauth are mutually exclusive`
    return (
      !status.requiresOrganizationApproval ||
      status.organizationApprovalAvailable ||
      `${record}: requiresOrganizationApproval implies organizationApprovalAvailable`
    )
  })

/**
 * The slug and the capabilities are plain text, so that a connector that this client doesn't know doesn't make the list
 * fail to decode.
 */
const connectionState = {
  provider: Schema.String,
  connected: Schema.Boolean,
  grantedScopes: Schema.Array(Schema.String),
  /** The connection exists, but must be authorised again. */
  needsReauth: Schema.Boolean,
  missingCapabilities: Schema.optionalKey(Schema.Array(Schema.String)),
  requiresOrganizationApproval: Schema.Boolean,
  organizationApprovalAvailable: Schema.Boolean,
  readOnly: Schema.Boolean,
  /** The connector's documents can be added as context. */
  documentType: Schema.optionalKey(Schema.Boolean),
}

/** One connector's state for the signed-in user. */
export const ProviderStatus = Schema.Struct({
  ...connectionState,
  orgApproval: Schema.optionalKey(
    Schema.Struct({
      state: knownOr(Schema.String, OrgApprovalState, "none"),
      requestedAt: Schema.optionalKey(Schema.String),
      approvedAt: Schema.optionalKey(Schema.String),
    }),
  ),
  organizationCredential: Schema.optionalKey(
    Schema.Struct({
      source: knownOr(Schema.String, OrganizationCredentialSource, "unavailable"),
      /** The redirect URL that an administrator enters in the connector's application. */
      redirectUri: NullableText,
      setAt: Schema.optionalKey(Schema.String),
      setByMe: Schema.optionalKey(Schema.Boolean),
      /** Absent counts as true. */
      canManage: Schema.optionalKey(Schema.Boolean),
      clearedAt: Schema.optionalKey(Schema.String),
      clearedByMe: Schema.optionalKey(Schema.Boolean),
    }),
  ),
  /** What an administrator must do in the connector's own console first. */
  adminSetup: Schema.optionalKey(Schema.Struct({ steps: Schema.Array(Schema.String), redirectUri: NullableText })),
}).check(statusInvariants("ProviderStatus"))
export type ProviderStatus = typeof ProviderStatus.Type

export const DataSourceStatusList = Schema.Struct({ providers: Schema.Array(ProviderStatus) })
export type DataSourceStatusList = typeof DataSourceStatusList.Type

/** The state after the backend has asked the connector itself. */
export const ProviderVerification = Schema.Struct({ ...connectionState, verifyOutcome: VerifyOutcome }).check(
  statusInvariants("ProviderVerification"),
)
export type ProviderVerification = typeof ProviderVerification.Type

export const DataSourceVerificationList = Schema.Struct({ providers: readableItems(ProviderVerification) })
export type DataSourceVerificationList = typeof DataSourceVerificationList.Type
