/*
 * Describes a context item before it is stored, the identity of an item that came from a
 * connector, and the failure to list such items.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { ContentRecordId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"

// The backend's own records of context items. No endpoint carries them.

export const NewContextItem = Schema.Struct({
  contentRecordId: ContentRecordId,
  originKind: Schema.Literals(["uploaded", "connector"]),
  provider: NullableText,
  externalId: NullableText,
  sourceUrl: NullableText,
  filename: Schema.String,
})
export type NewContextItem = typeof NewContextItem.Type

/**
 * Provider and external id are required here but nullable in NewContextItem, so check both for
 * null before building an identity from an item.
 */
export const ConnectorIdentity = Schema.Struct({
  kind: Schema.Literal("connector"),
  provider: Schema.String,
  externalId: Schema.String,
})
export type ConnectorIdentity = typeof ConnectorIdentity.Type

export class ConnectorListingFailed extends internalError<ConnectorListingFailed>()("ConnectorListingFailed") {}
