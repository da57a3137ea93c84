/*
 * Defines the queries and pages of two paged lists: the library with its tabs, search and type
 * facets, and the managed entries. Each list has a cursor record of its own, which `asCursorText`
 * turns into text. That text leaves in a page's `nextCursor` and comes back as `cursor` in the
 * query of the same list, where it must decode before the query is accepted.
 */
import { Option, Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"
import { NullableText, textUpTo } from "#contract/common/field-kinds.ts"
import { wholeNumberBetween } from "../common/fields.ts"
import { asCursorText } from "../common/pages.ts"
import { AccessSummary, Author } from "./entry-access.ts"
import { EntryRef, EntryRefString } from "./entry-ref.ts"
import { LibraryDisplayType, LibraryEntry } from "./library-entry.ts"
import { LIBRARY_TABS } from "./library-filters.ts"

export const LIBRARY_SEARCH_MAX = 500
/**
 * The furthest that a JavaScript `Date` can be from the start of 1970, in either direction. A
 * `Date` beyond it is invalid.
 */
const LATEST_DATE_MS = 8.64e15

export const LibraryTab = Schema.Literals(LIBRARY_TABS)
export type LibraryTab = typeof LibraryTab.Type

/**
 * `groupingMicros` stays text because 16 digits can exceed the largest integer that a number holds
 * exactly, 9007199254740991. The pattern refuses an empty text, a sign and a fraction.
 */
export const LibraryCursor = Schema.Struct({
  groupingMicros: Schema.String.check(Schema.isPattern(/^\d{1,16}$/)),
  ref: EntryRefString,
})
export type LibraryCursor = typeof LibraryCursor.Type

/**
 * Shares only `ref` with `LibraryCursor`, so a cursor of one list lacks required fields of the
 * other and is refused there.
 */
export const ManagedCursor = Schema.Struct({
  ownerName: Schema.String,
  entryName: Schema.String,
  ref: EntryRefString,
  namedAt: wholeNumberBetween(-LATEST_DATE_MS, LATEST_DATE_MS),
})
export type ManagedCursor = typeof ManagedCursor.Type

/** The backend encodes a page's `nextCursor` with this. A client returns the text unchanged. */
export const LibraryCursorText = asCursorText(LibraryCursor)
export const ManagedCursorText = asCursorText(ManagedCursor)

/**
 * Checks a cursor without converting it: the filter drops the decoded record, and the query keeps
 * the text. A handler therefore has to decode the text again to use it. A query without a cursor
 * passes.
 */
const optionalCursor = (codec: Schema.Decoder<unknown>) => {
  // Built once for each query schema, not again for each text that is checked.
  const decode = Schema.decodeUnknownOption(codec)
  return Schema.optional(
    Schema.String.check(Schema.makeFilter((text) => Option.isSome(decode(text)) || "Invalid cursor")),
  )
}

export const LibraryListQuery = Schema.Struct({
  tab: LibraryTab,
  search: Schema.optional(textUpTo(LIBRARY_SEARCH_MAX)),
  displayType: Schema.optional(LibraryDisplayType),
  cursor: optionalCursor(LibraryCursorText),
})
export type LibraryListQuery = typeof LibraryListQuery.Type

export const TypeFacet = Schema.Struct({ displayType: LibraryDisplayType, count: Schema.Finite })
export type TypeFacet = typeof TypeFacet.Type

export const LibraryPage = Schema.Struct({
  entries: readableItems(LibraryEntry),
  facets: readableItems(TypeFacet),
  nextCursor: NullableText,
})
export type LibraryPage = typeof LibraryPage.Type

export const ManagedListQuery = Schema.Struct({ cursor: optionalCursor(ManagedCursorText) })
export type ManagedListQuery = typeof ManagedListQuery.Type

/** An entry whose author has left the organisation, as its admins see it. */
export const ManagedEntry = Schema.Struct({
  ref: EntryRef,
  displayType: LibraryDisplayType,
  name: Schema.String,
  author: Author,
  access: AccessSummary,
})
export type ManagedEntry = typeof ManagedEntry.Type

export const ManagedPage = Schema.Struct({ entries: readableItems(ManagedEntry), nextCursor: NullableText })
export type ManagedPage = typeof ManagedPage.Type
