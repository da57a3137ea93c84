/**
 * Cuts complete lists into pages, either after a cursor or by page number with a text search. Both
 * ways limit the page size here to 1 to 100, and a missing, zero or NaN size becomes the usual
 * one. With a usual size of 50, 0 gives 50, 250 gives 100 and -3 gives 1.
 */
const pageSizeOf = (asked: number | undefined, usual: number) => Math.min(100, Math.max(1, asked || usual))

interface CursorQuery {
  readonly cursor?: string | undefined
  readonly limit?: string | undefined
  readonly direction?: string | undefined
}

/** The cursor is the id of the last item on the previous page. Items have the same order in both directions. */
export const cursorPage = <Item extends { readonly id: string }>(all: ReadonlyArray<Item>, query: CursorQuery) => {
  const isBackward = query.direction === "backward"
  const walked = isBackward ? all.toReversed() : all
  // Without a cursor, or with an unknown one, findIndex gives -1 and the walk starts at index 0.
  const rest = walked.slice(walked.findIndex(({ id }) => id === query.cursor) + 1)
  const items = rest.slice(0, pageSizeOf(Number(query.limit), 50))
  const hasMore = rest.length > items.length
  // The cursor is the last item walked, not the last one shown. Going backward through a, b, c, d
  // with a limit of 2 walks d, c, returns c, d and gives c as the cursor.
  return { items: isBackward ? items.toReversed() : items, hasMore, nextCursor: hasMore ? items.at(-1)!.id : null }
}

interface SearchQuery {
  readonly page?: number | undefined
  readonly pageSize?: number | undefined
  readonly search?: string | undefined
}

export const searchPage = <Item>(all: ReadonlyArray<Item>, query: SearchQuery, textOf: (item: Item) => string) => {
  const search = query.search?.trim().toLowerCase() ?? ""
  const found = all.filter((item) => textOf(item).toLowerCase().includes(search))
  const [page, pageSize] = [Math.max(1, query.page ?? 1), pageSizeOf(query.pageSize, 20)]
  return { items: found.slice((page - 1) * pageSize, page * pageSize), total: found.length, page, pageSize }
}
