import { Schema } from "effect"
import { entryRefText } from "#web/api/library/entry-ref.ts"
import { LIBRARY_DISPLAY_TYPES } from "#web/api/library/library-filters.ts"
import { LibraryCursorText, type LibraryListQuery, type LibraryPage } from "#web/api/library/library-pages.ts"
import type { Person } from "../people/people-store.ts"
import type { World } from "../world.ts"
import { entriesOpenTo } from "./entry-access.ts"
import { displayTypeOf, lastActionOf, nameOf, toLibraryEntry } from "./entry-views.ts"

export const LIBRARY_PAGE_SIZE = 50

interface Place {
  readonly at: number
  readonly key: string
}

const latestFirst = (one: Place, other: Place): number => other.at - one.at || one.key.localeCompare(other.key)

const placeOf = (cursor: string): Place => {
  const { groupingMicros, ref } = Schema.decodeSync(LibraryCursorText)(cursor)
  return { at: Number(groupingMicros) / 1000, key: entryRefText(ref) }
}

/** The cursor is a position in the sort order, so it stays valid when the entry at it is deleted. */
export const libraryPage = (world: World, viewer: Person, query: LibraryListQuery): LibraryPage => {
  const onTab = entriesOpenTo(world, viewer).filter(
    ({ ownerId }) => query.tab === "all" || (query.tab === "yours") === (ownerId === viewer.id),
  )
  // Counted before the search and the filter: the page drops a filter whose type has no entries.
  const facets = LIBRARY_DISPLAY_TYPES.map((displayType) => ({
    displayType,
    count: onTab.filter((entry) => displayTypeOf(entry) === displayType).length,
  })).filter(({ count }) => count > 0)

  const search = query.search?.trim().toLowerCase() ?? ""
  const after = query.cursor === undefined ? null : placeOf(query.cursor)
  const rest = onTab
    .filter((entry) => nameOf(entry).toLowerCase().includes(search))
    .filter((entry) => query.displayType === undefined || displayTypeOf(entry) === query.displayType)
    .map((entry) => ({ entry, at: lastActionOf(entry, viewer).at, key: entryRefText(entry.ref) }))
    .filter((place) => after === null || latestFirst(after, place) < 0)
    .toSorted(latestFirst)

  const page = rest.slice(0, LIBRARY_PAGE_SIZE)
  const last = rest.length > page.length ? page.at(-1)! : null
  return {
    entries: page.map(({ entry }) => toLibraryEntry(world, entry, viewer)),
    facets,
    nextCursor:
      last &&
      Schema.encodeSync(LibraryCursorText)({ groupingMicros: String(Math.round(last.at * 1000)), ref: last.entry.ref }),
  }
}
