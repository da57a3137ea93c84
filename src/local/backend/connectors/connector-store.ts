import type { Redacted } from "effect"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { ProviderStatus } from "#web/api/connectors/provider-status.ts"
import type { ToolGroup, ToolPolicy } from "#web/api/connectors/tool-policy.ts"
import { connectorCatalog } from "#web/api/server/connectors/connector-catalog.ts"
import type { StoreDeps } from "../events.ts"
import { removeFrom } from "../ownership.ts"
import { isoTime } from "../time.ts"
import type { Tool } from "./connector-tools.ts"

export interface Member {
  readonly id: UserId
  readonly organizationId: OrganizationId
}

export interface Connection {
  readonly userId: UserId
  readonly organizationId: OrganizationId
  readonly provider: ConnectorProvider
  /** The user's policies by tool name, with the group that the tool was in at the time. */
  readonly choices: Map<string, { readonly policy: ToolPolicy; readonly group: ToolGroup }>
  grantedScopes: ReadonlyArray<string>
  needsReauth: boolean
  /** The actual state at the provider. The backend doesn't know it until it reconciles the connection. */
  health: "healthy" | "revoked" | "unreachable"
}

export interface Credential {
  readonly changedBy: UserId
  readonly changedAt: string
  /** Null after the credential was cleared. */
  readonly keys: { readonly clientId: string; readonly clientSecret: Redacted.Redacted } | null
}

/** An organisation's settings for a connector. */
export interface OrganizationSetup {
  approval: NonNullable<ProviderStatus["orgApproval"]>
  /** Whether the provider has an admin's consent. `approval` is what the backend knows about it. */
  hasAdminConsent: boolean
  credential: Credential | null
}

/** Read-only tools are allowed by default. A tool whose group has changed must be allowed again. */
export const withPolicy = ({ choices }: Connection, tool: Tool) => {
  const { group, name } = tool
  const choice = choices.get(name) ?? { group, policy: group === "read_only" ? "always_allow" : "needs_approval" }
  const escalated = choice.group !== group && choice.policy === "always_allow"
  const effectivePolicy: ToolPolicy = escalated ? "needs_approval" : choice.policy
  return { ...tool, policy: choice.policy, escalated, effectivePolicy }
}

/** The connector's optional permissions that the user hasn't granted. */
export const missingCapabilitiesOf = ({ grantedScopes, provider }: Connection) =>
  connectorCatalog[provider].capabilities.filter(
    ({ scopes }) => !scopes.every((scope) => grantedScopes.includes(scope)),
  )

export const makeConnectorStore = ({ now, publish }: StoreDeps) => {
  const connections: Array<Connection> = []
  const setups = new Map<string, OrganizationSetup>()

  const inOrganization = (organizationId: OrganizationId, provider: ConnectorProvider) =>
    connections.filter((each) => each.organizationId === organizationId && each.provider === provider)

  const connectionOf = (member: Member, provider: ConnectorProvider): Connection | undefined =>
    inOrganization(member.organizationId, provider).find(({ userId }) => userId === member.id)

  const setupOf = (organizationId: OrganizationId, provider: ConnectorProvider): OrganizationSetup => {
    const key = `${organizationId} ${provider}`
    if (!setups.has(key)) setups.set(key, { approval: { state: "none" }, hasAdminConsent: false, credential: null })
    return setups.get(key)!
  }

  return {
    connectionOf,
    setupOf,

    /** Adds a connection, or renews the existing one, which keeps its tool policies. */
    connect: (member: Member, provider: ConnectorProvider, grantedScopes: ReadonlyArray<string>): Connection => {
      const { id: userId, organizationId } = member
      const grant = { grantedScopes, needsReauth: false, health: "healthy" } as const
      const existing = connectionOf(member, provider)
      if (existing) return Object.assign(existing, grant)
      const connection: Connection = { userId, organizationId, provider, choices: new Map(), ...grant }
      connections.push(connection)
      return connection
    },

    disconnect: (connection: Connection): void => removeFrom(connections, connection),

    /** Moves a new team member's connections. Those that use keys of either organisation must be authorised again. */
    moveConnections: (userId: UserId, organizationId: OrganizationId): void => {
      for (const held of connections.filter((each) => each.userId === userId)) {
        if (held.organizationId === organizationId) continue
        removeFrom(connections, held)
        if (connectionOf({ id: userId, organizationId }, held.provider)) continue
        const hasKeys = (id: OrganizationId) => Boolean(setupOf(id, held.provider).credential?.keys)
        const needsReauth = held.needsReauth || hasKeys(held.organizationId) || hasKeys(organizationId)
        connections.push({ ...held, organizationId, needsReauth })
      }
    },

    hasConnections: (userId: UserId): boolean => connections.some((each) => each.userId === userId),

    setPolicy: (connection: Connection, tools: ReadonlyArray<Pick<Tool, "name" | "group">>, policy: ToolPolicy) => {
      for (const { group, name } of tools) connection.choices.set(name, { policy, group })
      const [userId, time] = [connection.userId, isoTime(now())]
      const event = { _tag: "tool_policy_changed", userId, emittedAt: time, timestamp: time } as const
      publish({ to: userId, stream: "dataSources", event })
    },

    /** OAuth tokens are valid only for the application that issued them, so every member must reconnect. */
    changeCredential: (member: Member, provider: ConnectorProvider, keys: Credential["keys"]): void => {
      setupOf(member.organizationId, provider).credential = { changedBy: member.id, changedAt: isoTime(now()), keys }
      for (const connection of inOrganization(member.organizationId, provider)) connection.needsReauth = true
    },

    /** Ignores requests and refusals after an approval. Only a connection can confirm a reported approval. */
    recordApproval: (
      organizationId: OrganizationId,
      provider: ConnectorProvider,
      state: "requested" | "declined" | "reported" | "confirmed",
    ): void => {
      const setup = setupOf(organizationId, provider)
      const { approval } = setup
      if (approval.state === "confirmed" || (approval.state === "reported" && state !== "confirmed")) return
      if (state === "requested") setup.approval = { state, requestedAt: isoTime(now()) }
      else if (state === "declined") setup.approval = { ...approval, state }
      else setup.approval = { approvedAt: isoTime(now()), ...approval, state }
    },
  }
}
export type ConnectorStore = ReturnType<typeof makeConnectorStore>
