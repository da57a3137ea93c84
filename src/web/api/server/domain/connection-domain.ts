/*
 * Builds the schemas, and the types derived from them, for OAuth grants and for the state of a
 * provider. Connection stands alone as the record of one grant, while ProviderStatus narrows the
 * wire shape and ProviderVerification extends that with the result of a check. A schema and its
 * type share one name, so a single import brings both.
 */
import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { CapabilityKey } from "../../actions/approval.ts"
import { ConnectorProvider } from "../../connectors/connector-provider.ts"
import { ProviderStatus as WireStatus, statusInvariants, VerifyOutcome } from "../../connectors/provider-status.ts"

export const ConnectionId = Schema.String.pipe(Schema.brand("ConnectionId"))
export type ConnectionId = typeof ConnectionId.Type

/** Whether the grant is one user's or a whole workspace's. */
export const CredentialType = Schema.Literals(["oauth_user", "oauth_workspace"])
export type CredentialType = typeof CredentialType.Type

export const Connection = Schema.Struct({
  id: ConnectionId,
  organizationId: OrganizationId,
  userId: UserId,
  provider: ConnectorProvider,
  credentialType: CredentialType,
  issuer: Schema.String,
  grantedScopes: Schema.Array(Schema.String),
  tokenExpiresAt: Schema.NullOr(Schema.Date),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type Connection = typeof Connection.Type

/** The backend knows every connector and capability, so its own record is stricter than the one it sends. */
export const ProviderStatus = Schema.Struct({
  ...WireStatus.fields,
  provider: ConnectorProvider,
  missingCapabilities: defaulted(Schema.Array(CapabilityKey), []),
  documentType: defaulted(Schema.Boolean, false),
}).check(statusInvariants("ProviderStatus"))
export type ProviderStatus = typeof ProviderStatus.Type

/**
 * Spreading the fields of ProviderStatus copies the fields but not the check attached to it, so
 * the invariants are applied again here. Without this call a verification could break them and
 * still decode.
 */
export const ProviderVerification = Schema.Struct({ ...ProviderStatus.fields, verifyOutcome: VerifyOutcome }).check(
  statusInvariants("ProviderVerification"),
)
export type ProviderVerification = typeof ProviderVerification.Type
