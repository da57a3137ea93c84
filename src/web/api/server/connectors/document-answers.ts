import { Option, Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"

const items = Schema.optionalKey(Schema.Array(Schema.Json))

/** The response of a listing tool. Each dialect has its own key for the list. */
export const DocumentListResponse = Schema.Struct({
  files: items,
  value: items,
  results: items,
  gammas: items,
  hits: items,
  notes: items,
  content: Schema.optionalKey(Schema.Struct({ nodes: items })),
})
export type DocumentListResponse = typeof DocumentListResponse.Type

const text = Schema.optionalKey(NullableText)

/** The keys that the dialects use for a document. */
export const DocumentListItem = Schema.Struct({
  id: text,
  name: text,
  mimeType: text,
  webViewLink: text,
  webUrl: text,
  modifiedTime: text,
  lastModifiedDateTime: text,
  title: text,
  url: text,
  timestamp: text,
  type: text,
  updatedTime: text,
  lastEditedAt: text,
  updatedAt: text,
})
export type DocumentListItem = typeof DocumentListItem.Type

const decodeResponse = Schema.decodeOption(Schema.fromJsonString(DocumentListResponse))
const decodeItem = Schema.decodeUnknownOption(DocumentListItem)

/** Null if the whole response is unreadable. An unreadable item is only left out. */
export const parseDocumentList = (answer: string): ReadonlyArray<DocumentListItem> | null => {
  const response = Option.getOrNull(decodeResponse(answer))
  if (!response) return null
  const { content, files, gammas, hits, notes, results, value } = response
  const list = files ?? value ?? results ?? gammas ?? hits ?? notes ?? content?.nodes ?? []
  return list.flatMap((item) => Option.toArray(decodeItem(item)))
}

const decodeResources = Schema.decodeOption(
  Schema.fromJsonString(Schema.Array(Schema.Struct({ id: Schema.String, scopes: Schema.Array(Schema.String) }))),
)

/** The first of the user's Atlassian sites on which Confluence may be searched. */
export const parseConfluenceCloudId = (answer: string): string | null =>
  Option.getOrNull(decodeResources(answer))?.find(({ scopes }) => scopes.includes("search:confluence"))?.id ?? null
