import type { ToolPolicy } from "#web/api/connectors/tool-policy.ts"

export interface ConnectorState {
  readonly connected: boolean
  readonly needsReauth: boolean
}

export const isConnectorUsable = ({ connected, needsReauth }: ConnectorState): boolean => connected && !needsReauth

/** What would get in the way of a run that uses the connector. */
export const connectorUseNote = (
  { connected, needsReauth }: ConnectorState,
  effectiveByTool: ReadonlyMap<string, ToolPolicy>,
): string | null => {
  // First, because the backend reports an expired connection as not connected.
  if (needsReauth) return "Needs reconnecting"
  if (!connected) return "Not connected"
  const count = [...effectiveByTool.values()].filter((policy) => policy === "needs_approval").length
  if (count === 0) return null
  return count === 1 ? "1 tool needs approval" : `${count} tools need approval`
}
