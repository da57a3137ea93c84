import type { MissingCapability } from "#web/api/actions/approval.ts"
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { ToolGroup, ToolPolicy } from "#web/api/connectors/tool-policy.ts"
import { connectorCatalog } from "#web/api/server/connectors/connector-catalog.ts"
import { type Member, missingCapabilitiesOf, withPolicy } from "../../connectors/connector-store.ts"
import { toolsOf } from "../../connectors/connector-tools.ts"
import type { World } from "../../world.ts"

export const mcpToolName = (provider: ConnectorProvider, tool: string): string => `mcp__${provider}__${tool}`

export const isConnected = (world: World, member: Member, provider: ConnectorProvider): boolean =>
  world.connectors.connectionOf(member, provider)?.needsReauth === false

export interface ToolAccess {
  readonly policy: ToolPolicy
  readonly group: ToolGroup
  /** An optional permission that the tool requires but the user hasn't granted to the connection. */
  readonly missingCapability: MissingCapability | null
}

/** The user's policy for a connector's tool. Null without a working connection. Unknown tools count as turned off. */
export const accessTo = (
  world: World,
  member: Member,
  provider: ConnectorProvider,
  toolName: string,
): ToolAccess | null => {
  const connection = world.connectors.connectionOf(member, provider)
  if (!connection || connection.needsReauth) return null
  const tool = toolsOf(connectorCatalog[provider]).find(({ name }) => name === toolName)
  if (!tool) return { policy: "off", group: "write", missingCapability: null }
  const missing = missingCapabilitiesOf(connection).find(({ tools }) => tools.includes(toolName))
  return {
    policy: withPolicy(connection, tool).effectivePolicy,
    group: tool.group,
    missingCapability: missing ? { key: missing.key, guidance: missing.guidance } : null,
  }
}
