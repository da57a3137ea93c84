import { Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"
import { defaulted, NullableText, textUpTo } from "#contract/common/field-kinds.ts"
import { wholeNumberBetween, wholeNumberFrom } from "./fields.ts"

export const CursorPage = <A, I>(item: Schema.Codec<A, I>) =>
  Schema.Struct({ items: readableItems(item), hasMore: Schema.Boolean, nextCursor: NullableText })

export const NumberedPage = <A, I>(item: Schema.Codec<A, I>) =>
  Schema.Struct({ items: readableItems(item), total: Schema.Finite, page: Schema.Finite, pageSize: Schema.Finite })

export const THREAD_SEARCH_MAX = 200

export const PageParams = Schema.Struct({ page: Schema.optional(Schema.Int), pageSize: Schema.optional(Schema.Int) })
export type PageParams = typeof PageParams.Type

export const PageSearchParams = Schema.Struct({
  ...PageParams.fields,
  search: Schema.optional(textUpTo(THREAD_SEARCH_MAX)),
})
export type PageSearchParams = typeof PageSearchParams.Type

/** The query fields of a paged list. When they are absent, it returns the first twenty items. */
export const firstPageByDefault = { page: defaulted(Schema.Finite, 1), pageSize: defaulted(Schema.Finite, 20) }

/** The same two fields once the backend has bounded them. */
export const boundedPage = { page: wholeNumberFrom(1), pageSize: wholeNumberBetween(1, 100) }

/** A position in a list, encoded as an opaque text that is safe in a query. */
export const asCursorText = <Place extends Schema.Top>(place: Place) =>
  Schema.StringFromBase64Url.pipe(Schema.decodeTo(Schema.fromJsonString(place)))
