/*
 * Reports the state of each connector in the catalog to the signed-in member. The plain status
 * combines the member's connection with the organization's setup and with what the connector's
 * config demands. Reconciling tests each connection first and may mark it as needing authorization
 * again, so its flags can differ from those of an earlier status.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import type { ProviderConfig } from "#web/api/connectors/provider-config.ts"
import type { ProviderStatus, VerifyOutcome } from "#web/api/connectors/provider-status.ts"
import { connectorCatalog } from "#web/api/server/connectors/connector-catalog.ts"
import { serve } from "../serving.ts"
import { catalogEntryOf } from "./catalog-entries.ts"
import { type Connection, type Member, missingCapabilitiesOf, type OrganizationSetup } from "./connector-store.ts"
import { callbackUrl } from "./consent-urls.ts"

const CONNECTORS = Object.values(connectorCatalog)

/**
 * Comparing with true and false keeps three cases apart: without a connection both flags are
 * false, and with one exactly one of them is true.
 */
const connectionState = (config: ProviderConfig, connection: Connection | undefined) => ({
  provider: config.provider,
  connected: connection?.needsReauth === false,
  needsReauth: connection?.needsReauth === true,
  grantedScopes: connection?.grantedScopes ?? [],
  missingCapabilities: connection ? missingCapabilitiesOf(connection).map(({ key }) => key) : [],
  requiresOrganizationApproval: config.requiresOrganizationApproval,
  organizationApprovalAvailable: config.organizationApprovalAvailable,
  readOnly: !config.mutatingToolsPermitted,
  documentType: config.documentTools !== null,
})

/** Who changed the credential and when. Must not include the credential itself. */
const credentialState = ({ credential }: OrganizationSetup, member: Member) => {
  // No record gives `missing` alone. A record whose keys are null gives `missing` too, but with
  // who cleared them and when.
  if (!credential) return { source: "missing" } as const
  const byMe = credential.changedBy === member.id
  return credential.keys
    ? ({ source: "organization", setAt: credential.changedAt, setByMe: byMe } as const)
    : ({ source: "missing", clearedAt: credential.changedAt, clearedByMe: byMe } as const)
}

const verify = (connection: Connection | undefined): VerifyOutcome => {
  if (!connection) return "not_connected"
  // Must precede the next check: a revoked connection whose flag is still false gets it here and
  // so ends as `needs_reauth`. The flag stays set on the connection object.
  if (connection.health === "revoked") connection.needsReauth = true
  if (connection.needsReauth) return "needs_reauth"
  // An unreachable connector doesn't touch `needsReauth`, so it is reported as connected together
  // with `transient_error`.
  return connection.health === "unreachable" ? "transient_error" : "healthy"
}

export const statusHandlers = serve(DataSourcesGroup, ({ appOrigin, world }) => {
  const statusOf = (member: Member, config: ProviderConfig): ProviderStatus => {
    const { adminPrerequisite: prerequisite, provider } = config
    const setup = world.connectors.setupOf(member.organizationId, provider)
    const redirectUri = callbackUrl(appOrigin, provider)
    const canManage = world.people.admins.has(member.id)
    // Spreading false adds no fields, so each optional part below appears only if the connector's
    // config calls for it.
    return {
      ...connectionState(config, world.connectors.connectionOf(member, provider)),
      ...(config.hasOrganizationApprovalPath && { orgApproval: setup.approval }),
      ...(config.organizationCredential === "required" && {
        organizationCredential: { ...credentialState(setup, member), redirectUri, canManage },
      }),
      ...(prerequisite._tag === "external_console" && {
        adminSetup: {
          steps: prerequisite.steps,
          redirectUri: prerequisite.redirectUri === "none" ? null : redirectUri,
        },
      }),
    }
  }
  const verificationOf = (member: Member, config: ProviderConfig) => {
    const connection = world.connectors.connectionOf(member, config.provider)
    // Must run before `connectionState`, which reads the flag that `verify` may set. In the other
    // order, a newly revoked connection would be reported as connected with the outcome
    // `needs_reauth`.
    const verifyOutcome = verify(connection)
    return { ...connectionState(config, connection), verifyOutcome }
  }
  return {
    getDataSourceCatalog: () => Effect.succeed({ connectors: CONNECTORS.map(catalogEntryOf) }),
    getDataSourceStatus: () =>
      Effect.map(CurrentUser, (member) => ({ providers: CONNECTORS.map((config) => statusOf(member, config)) })),
    reconcileDataSourceStatus: () =>
      Effect.map(CurrentUser, (member) => ({
        providers: CONNECTORS.map((config) => verificationOf(member, config)),
      })),
  }
})
