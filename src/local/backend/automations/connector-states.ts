import { isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { connectorCatalog } from "#web/api/server/connectors/connector-catalog.ts"
import type { AutomationConnectorState } from "#web/api/server/domain/automation-domain.ts"
import { type Member, withPolicy } from "../connectors/connector-store.ts"
import { toolsOf } from "../connectors/connector-tools.ts"
import type { World } from "../world.ts"

export const connectorStateOf = (world: World, member: Member, id: string): AutomationConnectorState => {
  const connection = isConnectorProvider(id) ? world.connectors.connectionOf(member, id) : undefined
  if (!connection) return { id, connected: false, needsReauth: false, needsApprovalTools: 0 }
  const tools = toolsOf(connectorCatalog[connection.provider]).map((tool) => withPolicy(connection, tool))
  const needsApprovalTools = tools.filter(({ effectivePolicy }) => effectivePolicy === "needs_approval").length
  return { id, connected: true, needsReauth: connection.needsReauth, needsApprovalTools }
}

export const isUsable = (world: World, member: Member, id: string): boolean => {
  const { connected, needsReauth } = connectorStateOf(world, member, id)
  return connected && !needsReauth
}
