/*
 * Describes the documents that a connected tool offers, the connectors and the query that lists
 * documents. The source fields stand apart so that other schemas can spread them with the same
 * limits. The URL check parses first and then compares the protocol, so a text that doesn't parse
 * is refused too.
 */
import { Schema } from "effect"
import { nonEmptyTextUpTo, nullWhenAbsent, textUpTo, UuidText } from "#contract/common/field-kinds.ts"
import { parseUrlSafely } from "#contract/common/url.ts"
import { CONNECTOR_DOC_MIME_MAX, CONNECTOR_DOC_URL_MAX } from "../content/connector-document-limits.ts"
import { ContentMimeType } from "../content/content-kinds.ts"
import { ContextFilename } from "./context-filename.ts"

/** The location of a document in a connected tool. */
export const connectorSource = {
  provider: nonEmptyTextUpTo(64),
  externalId: nonEmptyTextUpTo(512),
  sourceUrl: textUpTo(CONNECTOR_DOC_URL_MAX).check(
    Schema.makeFilter((url) => parseUrlSafely(url)?.protocol === "https:" || "must be an https URL"),
  ),
}

/**
 * An absent mimeType or modifiedAt decodes to null. A title that breaks the filename rule is
 * refused, not cleaned.
 */
export const ConnectorDocument = Schema.Struct({
  ...connectorSource,
  title: ContextFilename,
  fileType: ContentMimeType,
  mimeType: nullWhenAbsent(textUpTo(CONNECTOR_DOC_MIME_MAX)),
  modifiedAt: nullWhenAbsent(Schema.String),
})
export type ConnectorDocument = typeof ConnectorDocument.Type

/** A connector that can offer documents. */
export const ConnectorRef = Schema.Struct({ provider: Schema.String, displayName: Schema.String })
export type ConnectorRef = typeof ConnectorRef.Type

export const CONNECTOR_SEARCH_MAX = 256

/**
 * Only the provider is required, under the same 64-character limit as in a document.
 */
export const ConnectorDocumentQuery = Schema.Struct({
  provider: connectorSource.provider,
  search: Schema.optional(textUpTo(CONNECTOR_SEARCH_MAX)),
  threadId: Schema.optional(UuidText),
  workspaceId: Schema.optional(UuidText),
})
export type ConnectorDocumentQuery = typeof ConnectorDocumentQuery.Type
