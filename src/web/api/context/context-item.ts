/*
 * Defines a context item as it is listed and as it is submitted, and the event that announces a
 * change. The submitted form applies the connector limits and the filename rule, while the listed
 * form takes plain text there. In both, `kind` tells an uploaded item from a connector's.
 */
import { Schema } from "effect"
import { UuidText } from "#contract/common/field-kinds.ts"
import { ContentRecordId } from "#contract/common/identifiers.ts"
import { ContentMimeType, ContentRecordUuid } from "../content/content-kinds.ts"
import { connectorSource } from "./connector-document.ts"
import { ContextFilename } from "./context-filename.ts"

const Uploaded = Schema.Struct({ kind: Schema.Literal("uploaded") })

export const ContextScope = Schema.Literals(["workspace", "thread"])
export type ContextScope = typeof ContextScope.Type

/** Without the limits of the input, so that one invalid stored item doesn't hide the list. */
export const ContextOrigin = Schema.Union([
  Uploaded,
  Schema.Struct({
    kind: Schema.Literal("connector"),
    provider: Schema.String,
    externalId: Schema.String,
    sourceUrl: Schema.String,
  }),
])
export type ContextOrigin = typeof ContextOrigin.Type

/**
 * The id, scope and file type are still checked, so an unknown file type fails to decode even in a
 * list.
 */
export const ContextItem = Schema.Struct({
  id: ContentRecordId,
  scope: ContextScope,
  origin: ContextOrigin,
  filename: Schema.String,
  fileType: ContentMimeType,
  /** In a thread's list: the item belongs to the thread's workspace. */
  inherited: Schema.Boolean,
})
export type ContextItem = typeof ContextItem.Type

/**
 * Spreading `connectorSource` brings in its length limits and the https check.
 */
export const ContextItemInput = Schema.Struct({
  contentRecordId: ContentRecordUuid,
  origin: Schema.Union([Uploaded, Schema.Struct({ kind: Schema.Literal("connector"), ...connectorSource })]),
  filename: ContextFilename,
})
export type ContextItemInput = typeof ContextItemInput.Type

/**
 * `TaggedStruct` adds a `_tag` of "context_changed".
 */
export const ContextChangedEvent = Schema.TaggedStruct("context_changed", { workspaceId: UuidText })
export type ContextChangedEvent = typeof ContextChangedEvent.Type
