/*
 * Answers document reads, status queries and tool calls for connectors from the `REMOTE_DOCUMENTS`
 * table. They all go through `liveConnection`, and for reads and tool calls the connection's
 * health then decides whether there is an answer. A tool call is treated as a search: its
 * arguments are reduced to plain text, titles are filtered by it, and the matches are returned as
 * JSON in the connector's own format.
 */
import { Effect, type Schema } from "effect"
import type { UserId } from "#contract/common/identifiers.ts"
import { ProviderUnavailable } from "#web/api/connectors/connection-errors.ts"
import { ConnectorProvider, isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { connectorCatalog } from "#web/api/server/connectors/connector-catalog.ts"
import type { DataSourceConnectionService } from "#web/api/server/connectors/data-source-connection-service.ts"
import { toolsOf } from "../connectors/connector-tools.ts"
import { notConnected } from "../connectors/own-connections.ts"
import { DAY_MINUTES, isoTime, MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import { REMOTE_DOCUMENTS, type RemoteDocument } from "./remote-documents.ts"

/**
 * An unknown provider, a missing connection and one that needs authorization again all give
 * undefined, so callers have one case to handle. For a known provider, the user must exist in
 * `people`.
 */
const liveConnection = ({ connectors, people }: World, userId: UserId, provider: string) => {
  const connection = isConnectorProvider(provider)
    ? connectors.connectionOf(people.byId.get(userId)!, provider)
    : undefined
  return connection?.needsReauth === false ? connection : undefined
}

/**
 * Undefined covers both a connection that isn't healthy and a document that isn't in the table.
 */
export const readConnectorDocument = (
  world: World,
  userId: UserId,
  { externalId, provider }: { readonly externalId: string; readonly provider: string },
): string | undefined =>
  liveConnection(world, userId, provider)?.health === "healthy"
    ? REMOTE_DOCUMENTS[provider]?.find(({ id }) => id === externalId)?.text
    : undefined

/** Builds the search request: Drive has a query language, the other connectors take plain text. */
const searchedText = (provider: string, { query }: Schema.JsonObject): string => {
  if (typeof query !== "string") return ""
  // `name contains 'Bob\'s plan' and trashed = false` gives `Bob's plan`: the pattern takes the
  // text between the quotes, then the backslashes are dropped. A Drive query of another form gives
  // empty text, which matches every title.
  return provider === "drive" ? (/^name contains '(.*)' and/s.exec(query)?.[1] ?? "").replace(/\\(.)/g, "$1") : query
}

/** A listing, as each connector words it. */
const listingOf = (provider: string, documents: ReadonlyArray<RemoteDocument>, now: number): Schema.JsonObject => {
  const itemOf = ({ daysAgo, id, title }: RemoteDocument): Schema.JsonObject => {
    // Counted back from the given time, so a document keeps its age however far the clock has
    // moved.
    const time = isoTime(now - daysAgo * DAY_MINUTES * MINUTE_MS)
    if (provider === "notion") return { id, title, type: "page", url: `https://www.notion.so/${id}`, timestamp: time }
    return provider === "drive"
      ? { id, name: title, webViewLink: `https://docs.google.com/document/d/${id}`, modifiedTime: time }
      : { id, name: title, webUrl: `https://onedrive.live.com/?id=${id}`, lastModifiedDateTime: time }
  }
  return { [provider === "notion" ? "results" : provider === "drive" ? "files" : "value"]: documents.map(itemOf) }
}

/** The local stand-in for the connectors' servers. Whether it answers depends on the connection's `health`. */
export const localConnectionService = (world: World): DataSourceConnectionService => ({
  getStatus: (userId) =>
    Effect.sync(() =>
      ConnectorProvider.literals.map((provider) => ({
        provider,
        connected: liveConnection(world, userId, provider) !== undefined,
      })),
    ),
  getConnectionTools: Effect.fnUntraced(function* (userId, _organizationId, provider) {
    const connection = liveConnection(world, userId, provider)
    return connection ? toolsOf(connectorCatalog[connection.provider]) : yield* notConnected
  }),
  invokeTool: Effect.fnUntraced(function* (userId, _organizationId, { provider }, toolArguments) {
    const connection = liveConnection(world, userId, provider)
    // A revocation comes to light only when a tool is used. Until then `getStatus` still reports
    // the connection as connected; this call sets the flag and fails on the next line.
    if (connection?.health === "revoked") connection.needsReauth = true
    if (!connection || connection.needsReauth) return yield* notConnected
    if (connection.health === "unreachable") return yield* new ProviderUnavailable({ message: "It doesn't answer." })
    const search = searchedText(provider, toolArguments).toLowerCase()
    // The case is ignored, and a provider without documents gives an empty listing, not a failure.
    const found = (REMOTE_DOCUMENTS[provider] ?? []).filter(({ title }) => title.toLowerCase().includes(search))
    return { content: JSON.stringify(listingOf(provider, found, world.now())) }
  }),
})
