import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { DEFAULT_SCOPES, DRIVE_EDITING_SCOPES } from "#web/api/server/connectors/connector-scopes.ts"
import type { ConnectorStore, Member } from "./connector-store.ts"

export const connectWithAllScopes = (connectors: ConnectorStore, member: Member, provider: ConnectorProvider) =>
  connectors.connect(member, provider, DEFAULT_SCOPES[provider])

/** Gives the seller connectors in every state that the screens can show. */
export const seedConnectors = (connectors: ConnectorStore, seller: Member, manager: Member): void => {
  const connect = (member: Member, provider: ConnectorProvider) => connectWithAllScopes(connectors, member, provider)

  connect(seller, "gmail")
  connect(seller, "notion").needsReauth = true

  const hubspot = connect(seller, "hubspot")
  connectors.setPolicy(hubspot, [{ name: "delete_record", group: "delete" }], "off")
  // Allowed when the connector still listed the tool as read-only, so it must be allowed again.
  connectors.setPolicy(hubspot, [{ name: "create_note", group: "read_only" }], "always_allow")

  const withoutEditing = DEFAULT_SCOPES.drive.filter((scope) => !DRIVE_EDITING_SCOPES.includes(scope))
  const drive = connectors.connect(seller, "drive", withoutEditing)
  connectors.setPolicy(drive, [{ name: "create_file", group: "write" }], "always_allow")

  connectors.recordApproval(seller.organizationId, "teams", "requested")
  connect(manager, "hubspot")
}
