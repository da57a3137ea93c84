import { Schema } from "effect"
import { NullableText, textUpTo } from "#contract/field-kinds.ts"

export const CursorPage = <Item extends Schema.Top>(item: Item) =>
  Schema.Struct({ items: Schema.Array(item), hasMore: Schema.Boolean, nextCursor: NullableText })

export const NumberedPage = <Item extends Schema.Top>(item: Item) =>
  Schema.Struct({ items: Schema.Array(item), total: Schema.Finite, page: Schema.Finite, pageSize: Schema.Finite })

export const THREAD_SEARCH_MAX = 200

export const PageParams = Schema.Struct({ page: Schema.optional(Schema.Int), pageSize: Schema.optional(Schema.Int) })
export type PageParams = typeof PageParams.Type

export const PageSearchParams = Schema.Struct({
  ...PageParams.fields,
  search: Schema.optional(textUpTo(THREAD_SEARCH_MAX)),
})
export type PageSearchParams = typeof PageSearchParams.Type
