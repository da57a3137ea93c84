/*
 * Runs the document listing against a fake connection service and checks its results, failures and
 * log lines. The setUp helper replaces only the service methods that a test supplies and collects
 * the log lines of whatever it runs. One group of tests covers which connectors are offered. The
 * other mostly feeds a canned answer through the answering helper and checks the tool call, the
 * parsing, the exclusions and the failures. The tool names come from the real catalogue, so a
 * change there can show up here.
 */
import { Effect, Latch, Logger, References, type Schema } from "effect"
import { describe, expect, test } from "vitest"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { NotConnected, ProviderUnavailable } from "../../connectors/connection-errors.ts"
import type { ConnectorProvider } from "../../connectors/connector-provider.ts"
import { ToolInvocationFailed } from "../../connectors/tool-call-errors.ts"
import { connectorCatalog } from "./connector-catalog.ts"
import { type DocumentSearch, makeConnectorDocumentListing } from "./connector-document-listing.ts"
import type { DataSourceConnectionService, ToolCallFailure, ToolTarget } from "./data-source-connection-service.ts"

/**
 * Spread into the expected log lines, because each warning is annotated with both ids.
 */
const who = { userId: UserId.make("mara"), organizationId: OrganizationId.make("acme") }
/**
 * Discovery treats these two errors differently: this one leads to a status check, while an
 * unavailable provider stays listed without one.
 */
const notConnected = new NotConnected({ message: "gone" })
const unavailable = new ProviderUnavailable({ message: "down" })

const status = (provider: ConnectorProvider, connected = true) => ({ provider, connected })

const setUp = (service: Partial<DataSourceConnectionService>) => {
  // A defect, not a typed failure: the listing recovers from typed errors with Effect.catch, which
  // would hide an unexpected call.
  const unasked = () => Effect.die("not expected")
  const listing = makeConnectorDocumentListing({
    connections: { getStatus: unasked, getConnectionTools: unasked, invokeTool: unasked, ...service },
  })
  const logs: Array<Record<string, unknown>> = []
  // Puts the message and its annotations into one flat object, so that a test can compare a whole
  // log line at once.
  const logger = Logger.make(({ fiber, message }) =>
    logs.push({ message: String(message), ...fiber.getRef(References.CurrentLogAnnotations) }),
  )
  const run = <A, E>(task: Effect.Effect<A, E>) => Effect.runPromise(Effect.provide(task, Logger.layer([logger])))
  const list = (provider: string, search: Partial<DocumentSearch> = {}) =>
    listing.listConnectorDocuments(who.userId, who.organizationId, provider, {
      search: "",
      excludeIdentities: [],
      ...search,
    })
  return {
    logs,
    run,
    list,
    listConnectors: () => run(listing.listDocumentTypeConnectors(who.userId, who.organizationId)),
  }
}

describe("the connectors that supply documents", () => {
  // Lists the catalogue's tool names with the read tool last, so a slice of two leaves a connector
  // without its read tool. Extra tools that a dialect needs are not included.
  const ownTools = (provider: string) => {
    const {
      listRecent = "",
      read = "",
      search = "",
    } = connectorCatalog[provider as ConnectorProvider].documentTools ?? {}
    return [search, listRecent, read].map((name) => ({ name }))
  }

  test("are connected and offer every tool of their dialect; a slow one keeps its position and doesn't delay others", async () => {
    // The drive, atlassian and gamma lookups wait for this latch, and only the slite lookup, the
    // last to be asked, opens it. If connectors were asked one after another, drive would wait for
    // ever and the test would time out.
    const lastWasAsked = Latch.makeUnsafe(false)
    const { listConnectors } = setUp({
      getStatus: () =>
        Effect.succeed([
          status("drive"),
          status("hubspot"),
          status("notion", false),
          status("atlassian"),
          status("gamma"),
          status("slite"),
        ]),
      getConnectionTools: (_user, _organization, provider) =>
        Effect.as(
          provider === "slite" ? lastWasAsked.open : lastWasAsked.await,
          ownTools(provider).slice(0, provider === "gamma" ? 2 : 3),
        ),
    })
    // Drive finishes after slite and still comes first. Hubspot has no document tools, notion
    // isn't connected, gamma lacks its read tool, and atlassian lacks the tool that finds its
    // sites.
    expect(await listConnectors()).toEqual([
      { provider: "drive", displayName: "Google Drive" },
      { provider: "slite", displayName: "Slite" },
    ])
  })

  test("include one whose tools can't be listed, unless a single status check shows that its connection has ended", async () => {
    let reads = 0
    const { listConnectors, logs } = setUp({
      // Slite is connected on the first read and gone from the second on, as if its connection
      // ended during discovery.
      getStatus: () => Effect.sync(() => [status("drive"), status("notion"), status("slite", ++reads === 1)]),
      getConnectionTools: (_user, _organization, provider) =>
        Effect.fail(provider === "drive" ? unavailable : notConnected),
    })
    expect(await listConnectors()).toMatchObject([{ provider: "drive" }, { provider: "notion" }])
    // One read makes the list, and notion and slite share the second. Drive's error needs none.
    expect(reads).toBe(2)
    expect(logs).toEqual([
      { ...who, provider: "drive", error: unavailable, message: expect.stringContaining("discovery failed") },
      { ...who, provider: "notion", error: notConnected, message: expect.stringContaining("over a live connection") },
      { ...who, provider: "slite", error: notConnected, message: expect.stringContaining("connection gone") },
    ])
  })
})

describe("a connector's documents", () => {
  // Only the second site has a Confluence scope, so the expected calls and ids name wiki although
  // jira comes first.
  const SITES = [
    { id: "jira", scopes: ["read:jira-work"] },
    { id: "wiki", scopes: ["search:confluence"] },
  ]

  /** A connector whose listing tools all give this answer. */
  const answering = (answer: unknown, sites: unknown = SITES) => {
    const calls: Array<[ToolTarget, Schema.JsonObject]> = []
    const invokeTool: DataSourceConnectionService["invokeTool"] = (_user, _organization, target, toolArguments) => {
      calls.push([target, toolArguments])
      // Atlassian looks up its sites before it lists pages, so that call needs an answer of its
      // own.
      const json = JSON.stringify(target.toolName === "getAccessibleAtlassianResources" ? sites : answer)
      // The marker lines imitate the envelope that the listing must remove before it can parse the
      // JSON.
      return Effect.succeed({ content: `[Begin external tool data 0f]\n${json}\n[End external tool data 0f]` })
    }
    return { ...setUp({ invokeTool }), calls }
  }

  const cql = (filter: string) => ({
    cloudId: "wiki",
    cql: `type = page${filter} ORDER BY lastmodified DESC`,
    limit: 50,
  })

  // A blank search asks for recent documents, and other text is trimmed. In the drive row each
  // quote and each backslash gets a backslash in front, so a backslash followed by a quote becomes
  // three backslashes and a quote. Gamma gets no query below three characters: q3 is left out of
  // the arguments, q3p is sent.
  test.each([
    ["drive", "  ", "list_recent_files", {}],
    [
      "drive",
      String.raw`it's \'`,
      "search_files",
      { query: String.raw`name contains 'it\'s \\\'' and trashed = false` },
    ],
    ["onedrive", " plan ", "search_files", { query: "plan" }],
    ["notion", "", "notion-list-recent-pages", { limit: 50 }],
    ["notion", "q", "notion-search", { query: "q", page_size: 50 }],
    ["gamma", "q3", "get_gammas", { type: "regular", limit: 50 }],
    ["gamma", "q3p", "get_gammas", { query: "q3p", type: "regular", limit: 50 }],
    ["atlassian", "", "searchConfluenceUsingCql", cql("")],
    ["atlassian", String.raw`\" OR x`, "searchConfluenceUsingCql", cql(String.raw` AND title ~ "\\\" OR x"`)],
    ["slite", "q", "search-notes", { query: "q", hitsPerPage: 50 }],
  ])("%s is asked for '%s' through %s", async (provider, search, toolName, toolArguments) => {
    const { calls, list, run } = answering({})
    expect(await run(list(provider, { search }))).toEqual([])
    // Takes the last call, because atlassian's first one is the lookup of its sites.
    expect(calls.at(-1)).toEqual([{ provider, toolName, group: "read_only", mutating: false }, toolArguments])
  })

  const file = (id: string) => ({ id, name: "Plan", webUrl: "https://acme.sharepoint.com/plan" })
  // The title doubles as the id, so the expected ids below show which titles were kept.
  const deck = (title: string) => ({ id: title, title, url: "https://gamma.app/docs/d" })
  const wikiPage = { type: "page", id: "7", title: "Plan", webUrl: "https://acme.atlassian.net/wiki/7" }

  // In the first row the number 7 and the item with a numeric name are dropped, and b remains. The
  // search qA has two characters, so it is matched against titles here, ignoring case. With qaa
  // the title Plan stays, although it doesn't contain the search.
  test.each([
    ["an unreadable item hides no other", "onedrive", "", { value: [7, { ...file("a"), name: 7 }, file("b")] }, ["b"]],
    ["the first list counts, even when empty", "onedrive", "", { files: [], value: [file("a")] }, []],
    ["a page's id names its site", "atlassian", "", { content: { nodes: [wikiPage] } }, ["wiki/7"]],
    ["a short Gamma search filters by title", "gamma", "qA", { gammas: [deck("Qa day"), deck("Plan")] }, ["Qa day"]],
    ["a longer one trusts Gamma", "gamma", "qaa", { gammas: [deck("Plan")] }, ["Plan"]],
  ])("%s", async (_, provider, search, answer, ids) => {
    const { list, run } = answering(answer)
    expect((await run(list(provider, { search }))).map(({ externalId }) => externalId)).toEqual(ids)
  })

  test("are the first fifty that the caller doesn't have yet", async () => {
    // Of 52 files, 0 is excluded and 51 remain, of which the limit keeps 1 to 50. Cutting to fifty
    // first would leave only 49. File 1 stays, because the exclusion with that id belongs to
    // drive.
    const ids = Array.from({ length: 52 }, (_, index) => String(index))
    const { list, run } = answering({ value: ids.map(file) })
    const excludeIdentities = [
      { provider: "onedrive", externalId: "0" },
      { provider: "drive", externalId: "1" },
    ]
    const documents = await run(list("onedrive", { excludeIdentities }))
    expect(documents.map(({ externalId }) => externalId)).toEqual(ids.slice(1, 51))
  })

  // A bare string is an unreadable list, whereas the empty object in the tests above counts as a
  // list without documents.
  test.each([
    ["hubspot", {}, SITES, "ConnectorNotDocumentType", "hubspot is not a document-type connector"],
    ["drive", "Sorry", SITES, "ConnectorListingFailed", "Could not read the document list for drive"],
    ["atlassian", {}, [SITES[0]], "ConnectorListingFailed", "No Confluence site is reachable through atlassian"],
    ["atlassian", {}, "Sorry", "ConnectorListingFailed", "No Confluence site is reachable through atlassian"],
  ])(
    "can't be listed for %s, which answers %j and has the sites %j",
    async (provider, answer, sites, _tag, message) => {
      const { list, run } = answering(answer, sites)
      // Effect.flip makes the failure the result, so the promise resolves with the error, and an
      // unexpected success fails the test.
      expect(await run(Effect.flip(list(provider)))).toMatchObject({ _tag, message })
    },
  )

  const refused = new ToolInvocationFailed({ message: "the connector's own words" })
  const failed = { _tag: "ConnectorListingFailed", message: "Could not list documents for drive" }
  const reauth = { _tag: "ConnectorReauthRequired", provider: "drive" }

  // The error decides only the wording of the log line. A refused call on an ended connection asks
  // for a reconnect, and a NotConnected error with a live status doesn't. In the last row drive is
  // missing from the statuses, which counts as ended.
  test.each<[ToolCallFailure, ReadonlyArray<ReturnType<typeof status>>, object, string]>([
    [refused, [status("drive")], failed, " failed"],
    [refused, [status("drive", false)], reauth, " failed"],
    [notConnected, [status("drive")], failed, ": not connected"],
    [notConnected, [status("notion")], reauth, ": not connected"],
  ])("after %s, the status %j decides the failure", async (error, statuses, failure, logged) => {
    const { list, logs, run } = setUp({
      invokeTool: () => Effect.fail(error),
      getStatus: () => Effect.succeed(statuses),
    })
    expect(await run(Effect.flip(list("drive")))).toMatchObject(failure)
    expect(logs).toMatchObject([
      { ...who, toolName: "list_recent_files", message: `[data-sources] connector document listing${logged}` },
    ])
  })
})
