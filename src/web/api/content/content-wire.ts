/*
 * Holds the wire shapes of content records and text entries, and the optional filters that list
 * and search endpoints spread into their queries. Both shapes spread the same placement and time
 * fields, so a change to those constants changes both.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { ContentKind, ContentMimeType } from "./content-kinds.ts"

/**
 * The organization is the one placement field that can't be null.
 */
const placement = {
  organizationId: Schema.String,
  userId: NullableText,
  workspaceId: NullableText,
  threadId: NullableText,
}
const times = { createdAt: Schema.String, updatedAt: Schema.String }

/**
 * Kind, MIME type and status decode as plain strings, while the filters below check kind and MIME
 * type against their schemas.
 */
export const ContentRecordWire = Schema.Struct({
  id: Schema.String,
  contentKind: Schema.String,
  mimeType: Schema.String,
  status: Schema.String,
  deletedAt: NullableText,
  ...placement,
  ...times,
})
export type ContentRecordWire = typeof ContentRecordWire.Type

export const SourceRefWire = Schema.Struct({ type: Schema.String, ref: Schema.String, label: NullableText })
export type SourceRefWire = typeof SourceRefWire.Type

export const TextEntryWire = Schema.Struct({
  id: Schema.String,
  text: Schema.String,
  contentKind: Schema.String,
  mimeType: Schema.String,
  sourceRef: SourceRefWire,
  ...placement,
  ...times,
})
export type TextEntryWire = typeof TextEntryWire.Type

/** The query fields that filter every list and search of content. */
export const contentFilters = {
  contentKind: Schema.optional(ContentKind),
  mimeType: Schema.optional(ContentMimeType),
  workspaceId: Schema.optional(Schema.String),
  threadId: Schema.optional(Schema.String),
}
