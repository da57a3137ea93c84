import type { Schema } from "effect"
import type { DocumentDialect } from "../../connectors/provider-config.ts"

/** The number of documents that are requested from a connector, and the number that are kept. */
export const DOCUMENT_LIST_LIMIT = 50

export const GAMMA_SHORT_QUERY_MIN = 3

/** Lists the user's Confluence sites: every other Confluence tool needs a site's cloud id. */
export const ATLASSIAN_RESOURCES_TOOL = "getAccessibleAtlassianResources"

/** The tools that a dialect needs besides its three document tools. */
export const DIALECT_EXTRA_TOOLS: Readonly<Record<DocumentDialect, ReadonlyArray<string>>> = {
  drive: [],
  graph: [],
  notion: [],
  gamma: [],
  atlassian: [ATLASSIAN_RESOURCES_TOOL],
  slite: [],
}

/** Quotes and escapes a text for a connector's query language, so that it can't end the literal. */
const quoted = (text: string, quote: string): string =>
  quote + text.replaceAll("\\", "\\\\").replaceAll(quote, `\\${quote}`) + quote

/** Gamma doesn't search for such short texts: its recent documents are filtered by title instead. */
export const isTooShortToSearch = (dialect: DocumentDialect, query: string): boolean =>
  dialect === "gamma" && query.length < GAMMA_SHORT_QUERY_MIN

const limit = DOCUMENT_LIST_LIMIT

type ArgumentsFor = (query: string, cloudId: string | null) => Schema.JsonObject

/** The arguments of the search tool; for an empty query, those of the tool that lists recent documents. */
export const LISTING_ARGUMENTS: Readonly<Record<DocumentDialect, ArgumentsFor>> = {
  drive: (query) => (query ? { query: `name contains ${quoted(query, "'")} and trashed = false` } : {}),
  graph: (query) => (query ? { query } : {}),
  notion: (query) => (query ? { query, page_size: limit } : { limit }),
  gamma: (query) => ({ ...(isTooShortToSearch("gamma", query) ? {} : { query }), type: "regular", limit }),
  atlassian: (query, cloudId) => {
    const byTitle = query ? ` AND title ~ ${quoted(query, '"')}` : ""
    return { cloudId, cql: `type = page${byTitle} ORDER BY lastmodified DESC`, limit }
  },
  slite: (query) => (query ? { query, hitsPerPage: limit } : {}),
}
