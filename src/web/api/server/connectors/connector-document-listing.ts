/*
 * Tells which of a user's connected connectors can supply documents, and lists the documents of
 * one of them. For the first, it reads the connection status, asks the connectors for their tools
 * concurrently and keeps those that offer all that their dialect needs. For the second, it calls
 * the connector's search or recent tool, unwraps and parses the answer, and then filters and cuts
 * the result. After a failed call it reads the status again, to tell an ended connection from a
 * connector in trouble.
 */
import { Effect, type Schema } from "effect"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"
import { connectorProviderLabel } from "../../connectors/connector-provider.ts"
import type { DocumentTools } from "../../connectors/provider-config.ts"
import type { ConnectorRef } from "../../context/connector-document.ts"
import { ConnectorNotDocumentType, ConnectorReauthRequired } from "../../context/context-errors.ts"
import { type ConnectorCatalog, connectorCatalog, documentToolsFor } from "./connector-catalog.ts"
import type {
  DataSourceConnectionService,
  ToolCallFailure,
  ToolDiscoveryFailure,
} from "./data-source-connection-service.ts"
import { parseConfluenceCloudId, parseDocumentList } from "./document-answers.ts"
import {
  ATLASSIAN_RESOURCES_TOOL,
  DIALECT_EXTRA_TOOLS,
  DOCUMENT_LIST_LIMIT,
  isTooShortToSearch,
  LISTING_ARGUMENTS,
} from "./document-arguments.ts"
import { type ListedDocument, readDocumentItem } from "./document-item.ts"
import { unwrapExternalToolData } from "./external-tool-data.ts"

/** The message is always our own: the connector's own error text is only logged. */
export class ConnectorListingFailed extends internalError<ConnectorListingFailed>()("ConnectorListingFailed") {}

type DocumentIdentity = Pick<ListedDocument, "provider" | "externalId">

export interface DocumentSearch {
  /** Blank for the recent documents. */
  readonly search: string
  /**
   * Documents that the caller already has. They are removed before the limit applies, so they
   * don't use up places in the result.
   */
  readonly excludeIdentities: ReadonlyArray<DocumentIdentity>
}

export interface ConnectorDocumentListing {
  /** The user's connected connectors that can supply documents. */
  readonly listDocumentTypeConnectors: (
    userId: UserId,
    organizationId: OrganizationId,
  ) => Effect.Effect<ReadonlyArray<ConnectorRef>>
  /**
   * Fails with ConnectorNotDocumentType before it calls the connector if the catalogue has no
   * document tools for the provider.
   */
  readonly listConnectorDocuments: (
    userId: UserId,
    organizationId: OrganizationId,
    provider: string,
    search: DocumentSearch,
  ) => Effect.Effect<
    ReadonlyArray<ListedDocument>,
    ConnectorNotDocumentType | ConnectorReauthRequired | ConnectorListingFailed
  >
}

interface Collaborators {
  readonly connections: DataSourceConnectionService
  readonly catalog?: ConnectorCatalog
}

/** One user's connection to one connector. Every log line carries it. */
interface Connection {
  readonly userId: UserId
  readonly organizationId: OrganizationId
  readonly provider: string
}

const warn = (message: string, connection: Connection, details: Readonly<Record<string, unknown>>) =>
  Effect.logWarning(message).pipe(Effect.annotateLogs({ ...connection, ...details }))

/**
 * Two connectors can use the same id, so the provider is part of the key: drive:1 and onedrive:1
 * are different documents.
 */
const identityOf = ({ externalId, provider }: DocumentIdentity) => `${provider}:${externalId}`

/**
 * A name can occur twice, as with gamma, whose search and recent tools are the same. That is
 * harmless, since each name is only looked up among the offered tools.
 */
const toolsNeeded = ({ dialect, listRecent, read, search }: DocumentTools) => [
  search,
  listRecent,
  read,
  ...DIALECT_EXTRA_TOOLS[dialect],
]

export const makeConnectorDocumentListing = ({
  catalog = connectorCatalog,
  connections,
}: Collaborators): ConnectorDocumentListing => {
  // Effect.suspend calls getStatus anew each time the effect runs, so running it again after a
  // failure gives the current status and not the earlier one.
  const connectedProviders = (userId: UserId, organizationId: OrganizationId): Effect.Effect<ReadonlyArray<string>> =>
    Effect.suspend(() => connections.getStatus(userId, organizationId)).pipe(
      Effect.map((statuses) => statuses.filter(({ connected }) => connected).map(({ provider }) => provider)),
    )

  /**
   * A connector whose tools can't be listed stays in the list, and fails when it is used. It is left out only if its
   * connection has ended.
   */
  const staysListed = Effect.fnUntraced(function* (
    connection: Connection,
    error: ToolDiscoveryFailure,
    stillConnected: Effect.Effect<ReadonlyArray<string>>,
  ) {
    // An unavailable provider says nothing about the user's connection, so this case doesn't read
    // the status.
    if (error._tag === "ProviderUnavailable") {
      yield* warn("[data-sources] document tool discovery failed; listing the connector anyway", connection, { error })
      return true
    }
    // The effect is cached and shared by the connectors of one listing: the first that gets here
    // causes the read, and the others reuse its result.
    const isLive = (yield* stillConnected).includes(connection.provider)
    const message = isLive
      ? "[data-sources] document tool discovery: not connected over a live connection; listing the connector anyway"
      : "[data-sources] document tool discovery: connection gone; leaving the connector out"
    yield* warn(message, connection, { error })
    return isLive
  })

  // Turns a discovery failure into a yes or no, so that one connector in trouble can't make the
  // whole list fail.
  const suppliesDocuments = (connection: Connection, stillConnected: Effect.Effect<ReadonlyArray<string>>) => {
    const { organizationId, provider, userId } = connection
    const tools = documentToolsFor(provider, catalog)
    // Leaves before discovery, so a connector without document tools costs no request.
    if (!tools) return Effect.succeed(false)
    return connections.getConnectionTools(userId, organizationId, provider).pipe(
      Effect.map((offered) => toolsNeeded(tools).every((needed) => offered.some(({ name }) => name === needed))),
      Effect.catch((error) => staysListed(connection, error, stillConnected)),
    )
  }

  /**
   * Any failed call can mean that the connection has ended, so only a new status tells whether the user must reconnect.
   */
  const failListing = Effect.fnUntraced(function* (connection: Connection, toolName: string, error: ToolCallFailure) {
    const { organizationId, provider, userId } = connection
    yield* error._tag === "NotConnected"
      ? warn("[data-sources] connector document listing: not connected", connection, { toolName })
      : warn("[data-sources] connector document listing failed", connection, { toolName, error })
    // The inner yield* reads the status first. The outer one takes the whole conditional and fails
    // with the chosen error. A provider that is missing from the statuses counts as disconnected.
    return yield* (yield* connectedProviders(userId, organizationId)).includes(provider)
      ? new ConnectorListingFailed({ message: `Could not list documents for ${provider}` })
      : new ConnectorReauthRequired({ provider })
  })

  // Gives the unwrapped text of the answer. Each typed failure of the call passes through
  // failListing, so callers see only the two listing errors and needn't handle the service's own.
  const callTool = (connection: Connection, toolName: string, toolArguments: Schema.JsonObject) => {
    const { organizationId, provider, userId } = connection
    return connections
      .invokeTool(userId, organizationId, { provider, toolName, group: "read_only", mutating: false }, toolArguments)
      .pipe(
        Effect.map(({ content }) => unwrapExternalToolData(content)),
        Effect.catch((error) => failListing(connection, toolName, error)),
      )
  }

  // Confluence calls need a site's id, so an atlassian listing takes two calls, and this one must
  // come first.
  const findConfluenceSite = Effect.fnUntraced(function* (connection: Connection) {
    const toolName = ATLASSIAN_RESOURCES_TOOL
    const cloudId = parseConfluenceCloudId(yield* callTool(connection, toolName, {}))
    if (cloudId !== null) return cloudId
    yield* warn("[data-sources] connector document listing: no Confluence site", connection, { toolName })
    return yield* new ConnectorListingFailed({
      message: `No Confluence site is reachable through ${connection.provider}`,
    })
  })

  const readDocuments = Effect.fnUntraced(function* (connection: Connection, tools: DocumentTools, query: string) {
    const { provider } = connection
    const { dialect } = tools
    // Null for the other dialects. For atlassian the id goes into the arguments and also into the
    // document ids, as in wiki/7.
    const cloudId = dialect === "atlassian" ? yield* findConfluenceSite(connection) : null
    // The query arrives trimmed, so blank input is the empty string here and selects the recent
    // documents.
    const toolName = query ? tools.search : tools.listRecent
    const items = parseDocumentList(yield* callTool(connection, toolName, LISTING_ARGUMENTS[dialect](query, cloudId)))
    // An empty list is truthy and returns as no documents; only an unreadable answer goes on to
    // the failure below. An item that can't be read becomes an empty array, which flatMap drops,
    // so it doesn't cost the others.
    if (items) return items.flatMap((item) => readDocumentItem(provider, dialect, item, cloudId) ?? [])
    yield* warn("[data-sources] connector document listing could not be parsed", connection, {
      toolName,
      reason: "unparseable listing",
    })
    return yield* new ConnectorListingFailed({ message: `Could not read the document list for ${provider}` })
  })

  return {
    listDocumentTypeConnectors: Effect.fn("ConnectorDocumentListing.listDocumentTypeConnectors")(
      function* (userId, organizationId) {
        const readConnected = connectedProviders(userId, organizationId)
        // The cache is separate from the read that makes the list below. If both used the cached
        // effect, a connector whose tools failed would be checked against the same status that
        // listed it, and an ended connection would never show.
        const stillConnected = yield* Effect.cached(readConnected)
        // The filter keeps the order of the statuses, whichever check finishes first.
        const providers = yield* Effect.filter(
          yield* readConnected,
          (provider) => suppliesDocuments({ userId, organizationId, provider }, stillConnected),
          { concurrency: "unbounded" },
        )
        return providers.map((provider) => ({ provider, displayName: connectorProviderLabel(provider) }))
      },
    ),

    listConnectorDocuments: Effect.fn("ConnectorDocumentListing.listConnectorDocuments")(function* (
      userId,
      organizationId,
      provider,
      { excludeIdentities, search },
    ) {
      yield* Effect.annotateCurrentSpan({ provider })
      const tools = documentToolsFor(provider, catalog)
      if (!tools)
        return yield* new ConnectorNotDocumentType({ message: `${provider} is not a document-type connector` })
      const query = search.trim()
      const documents = yield* readDocuments({ userId, organizationId, provider }, tools, query)
      // A query too short for the connector's own search is matched against the titles here: for
      // gamma, qA becomes qa and keeps Qa day. Otherwise this is the empty string, which every
      // title includes, so the connector's own matches stand.
      const titlePart = isTooShortToSearch(tools.dialect, query) ? query.toLowerCase() : ""
      const excluded = new Set(excludeIdentities.map(identityOf))
      return documents
        .filter((document) => document.title.toLowerCase().includes(titlePart) && !excluded.has(identityOf(document)))
        .slice(0, DOCUMENT_LIST_LIMIT)
    }),
  }
}
