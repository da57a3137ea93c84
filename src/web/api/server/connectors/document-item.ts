/*
 * Turns one loosely typed item of a connector's answer into a ListedDocument, or into null if it
 * can't be shown as a document. A reader chosen by dialect picks the id, title and link, and the
 * checks that follow are the same for all dialects. A missing id, title or link drops the item,
 * whereas a missing type or time only leaves a null. The functions keep no state, so items can be
 * read in any order.
 */
import { parseUrlSafely } from "#contract/common/url.ts"
import { urlBelongsToProvider } from "../../connectors/known-hosts.ts"
import type { DocumentDialect } from "../../connectors/provider-config.ts"
import {
  CONNECTOR_DOC_ID_MAX,
  CONNECTOR_DOC_MIME_MAX,
  CONNECTOR_DOC_TITLE_MAX,
  CONNECTOR_DOC_URL_MAX,
} from "../../content/connector-document-limits.ts"
import { sanitizeDisplayText, truncateWithEllipsis } from "../../content/display-text.ts"
import { isHttpUrl } from "../../content/loose-values.ts"
import type { DocumentListItem } from "./document-answers.ts"

export interface ListedDocument {
  readonly provider: string
  readonly externalId: string
  readonly title: string
  readonly mimeType: string | null
  readonly sourceUrl: string
  readonly modifiedAt: string | null
}

type LooseText = string | null | undefined

/** Notion returns the same id with or without dashes, and a document must have one identity. */
export const normalizeNotionId = (id: string): string | null =>
  /^([\da-f]{8})([\da-f]{4})([\da-f]{4})([\da-f]{4})([\da-f]{12})$/
    .exec(id.replaceAll("-", "").toLowerCase())
    ?.slice(1)
    .join("-") ?? null

/**
 * Searches only the path, so an id in the query string is ignored. The lookahead makes a longer
 * run of hex digits yield its last 32, which matters when the title before the id ends in letters
 * such as "Cafe".
 */
export const notionIdFromUrl = (url: string): string | null =>
  normalizeNotionId(parseUrlSafely(url)?.pathname.match(/[\da-f]{32}(?![\da-f])/i)?.[0] ?? "")

/**
 * Null says that the item is of the wrong kind. A reader may still return missing fields, because
 * readDocumentItem checks them afterwards.
 */
type ItemReader = (
  item: DocumentListItem,
  cloudId: string | null,
) => { readonly externalId: LooseText; readonly title: LooseText; readonly sourceUrl: LooseText } | null

const readFile: ItemReader = ({ id, name, webUrl, webViewLink }) => ({
  externalId: id,
  title: name,
  sourceUrl: webViewLink ?? webUrl,
})

/**
 * The Record type demands a reader for each dialect, so a new dialect doesn't compile until it has
 * one.
 */
export const DOCUMENT_ITEM_READERS: Readonly<Record<DocumentDialect, ItemReader>> = {
  drive: readFile,
  graph: readFile,
  // The link is the fallback when the id is missing or malformed; if neither holds an id, the item
  // is dropped later.
  notion: ({ id, title, type, url }) =>
    type === "page"
      ? { externalId: normalizeNotionId(id ?? "") ?? notionIdFromUrl(url ?? ""), title, sourceUrl: url }
      : null,
  gamma: ({ id, title, url }) => ({ externalId: id, title, sourceUrl: url }),
  // The site's id is part of the document's id, so page 7 on two sites gives two documents.
  // Without a cloud id no page can be identified.
  atlassian: ({ id, title, type, webUrl }, cloudId) =>
    type === "page" && cloudId && id ? { externalId: `${cloudId}/${id}`, title, sourceUrl: webUrl } : null,
  // Only collections are excluded; an item without a type is kept.
  slite: ({ id, title, type, url }) => (type === "collection" ? null : { externalId: id, title, sourceUrl: url }),
}

/**
 * The first key that is neither null nor absent wins, even if its text later proves unreadable as
 * a time.
 */
export const documentModifiedTime = (item: DocumentListItem): string | null =>
  item.modifiedTime ??
  item.lastModifiedDateTime ??
  item.timestamp ??
  item.updatedTime ??
  item.lastEditedAt ??
  item.updatedAt ??
  null

const ZONED_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:?\d{2})$/i

/** Also null for a time without a time zone, which would be read in the server's. */
export const normalizeIsoTimestamp = (text: string | null): string | null => {
  // Both a wrong shape and an impossible date, such as month 13, end as NaN, so toISOString is
  // never given an invalid date, on which it would throw.
  const time = text !== null && ZONED_TIME.test(text) ? Date.parse(text) : Number.NaN
  return Number.isNaN(time) ? null : new Date(time).toISOString()
}

/** A link is shown as the connector's own, so it must lead to the connector. */
const isOwnLink = (url: string, provider: string): boolean =>
  url.length <= CONNECTOR_DOC_URL_MAX && isHttpUrl(url) && urlBelongsToProvider(url, provider)

export const readDocumentItem = (
  provider: string,
  dialect: DocumentDialect,
  item: DocumentListItem,
  cloudId: string | null,
): ListedDocument | null => {
  const read = DOCUMENT_ITEM_READERS[dialect](item, cloudId)
  // Sanitising comes before the blank check, so a title made up of invisible characters counts as
  // empty.
  const title = sanitizeDisplayText(read?.title ?? "")
  if (!read?.externalId || !read.sourceUrl || title.trim() === "") return null
  // A truncated id would no longer identify the document.
  if (read.externalId.length > CONNECTOR_DOC_ID_MAX || !isOwnLink(read.sourceUrl, provider)) return null
  return {
    provider,
    externalId: read.externalId,
    title: truncateWithEllipsis(title, CONNECTOR_DOC_TITLE_MAX),
    mimeType: item.mimeType ? truncateWithEllipsis(item.mimeType, CONNECTOR_DOC_MIME_MAX) : null,
    sourceUrl: read.sourceUrl,
    modifiedAt: normalizeIsoTimestamp(documentModifiedTime(item)),
  }
}
