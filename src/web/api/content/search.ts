/*
 * Defines the query fields and the hit list that the full-text and semantic searches share.
 */
import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { SourceType } from "./content-kinds.ts"
import { contentFilters } from "./content-wire.ts"

export const FullTextMatchMode = Schema.Literals(["terms", "phrase"])
export type FullTextMatchMode = typeof FullTextMatchMode.Type

export const SearchHit = Schema.Struct({ id: Schema.String, score: Schema.Finite })
export type SearchHit = typeof SearchHit.Type

export const SearchHits = Schema.Struct({ items: Schema.Array(SearchHit), total: Schema.Finite })
export type SearchHits = typeof SearchHits.Type

/**
 * Plain fields instead of a struct, so each endpoint can spread them beside its own. Only the
 * query text is required.
 */
export const searchParams = {
  query: Schema.String,
  ...contentFilters,
  sourceType: Schema.optional(SourceType),
  topN: defaulted(Schema.Finite, 10),
}
