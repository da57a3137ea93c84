import { useAtomValue } from "@effect/atom-react"
import { AsyncResult, Atom } from "effect/reactivity"
import { useCallback, useEffectEvent, useLayoutEffect, useMemo, useState, useSyncExternalStore } from "react"
import { type AfterRefresh, makeLaterPages, type Page } from "./later-pages.ts"
import { type Query, toRead } from "./read.ts"
import { type QueryOptions, useQuery } from "./use-query.ts"

/** Define `toPage` and `keyOf` outside the component: the list is rebuilt when they change. */
export interface CursorPagesOptions<A, E, Item> extends QueryOptions<A, E> {
  readonly toPage: (answer: A) => Page<Item>
  readonly keyOf: (item: Item) => string
  readonly fetchPage: (cursor: string) => Promise<A>
  readonly afterRefresh: AfterRefresh
  /** Later pages go before the first: for older messages. */
  readonly prepend?: boolean
}

/** An item that is on two pages is listed once, at its position on the earlier page. */
const joinPages = <Item>(pages: ReadonlyArray<Page<Item>>, keyOf: (item: Item) => string, prepend: boolean) => {
  const seen = new Set<string>()
  const lists = pages.map(({ items }) => items.filter((item) => !seen.has(keyOf(item)) && seen.add(keyOf(item))))
  return (prepend ? lists.toReversed() : lists).flat()
}

const noQuery: Query<never> = Atom.readable(() => AsyncResult.initial())

/** The one pager for lists with cursors. `query` reads the first page; another query starts another list. */
export const useCursorPages = <A, E, Item>(query: Query<A, E> | null, options: CursorPagesOptions<A, E, Item>) => {
  const { afterRefresh, fetchPage, keyOf, prepend = false, toPage } = options
  const read = useQuery(query, options)
  const first = useMemo(() => (read.data === undefined ? undefined : toPage(read.data)), [read.data, toPage])

  const [list, setList] = useState(() => ({ query, later: makeLaterPages({ keyOf, prepend }) }))
  if (list.query !== query) setList({ query, later: makeLaterPages({ keyOf, prepend }) })
  const { later } = list
  const { isLoadingMore, loadMoreFailed, pages } = useSyncExternalStore(later.subscribe, later.getState)

  const fetchLater = useCallback((cursor: string) => fetchPage(cursor).then(toPage), [fetchPage, toPage])
  // The later pages depend on the backend's response: an optimistic change to the first page isn't a refresh.
  const answer = toRead(useAtomValue<AsyncResult.AsyncResult<A, unknown>>(query ?? noQuery)).data
  const ownFirst = useMemo(() => (answer === undefined ? undefined : toPage(answer)), [answer, toPage])
  const onFirstPage = useEffectEvent((page: Page<Item> | undefined) => later.setFirst(page, afterRefresh, fetchLater))
  useLayoutEffect(() => onFirstPage(ownFirst), [ownFirst])

  const items = useMemo(() => {
    if (!first) return []
    // Computed during the render, not in the effect: a list that lost its items for one render would lose its scroll
    // position.
    const kept = afterRefresh === "keep" && ownFirst ? later.pagesBehind(ownFirst) : pages
    return joinPages([first, ...(kept ?? [])], keyOf, prepend)
  }, [first, ownFirst, later, pages, afterRefresh, keyOf, prepend])

  return {
    ...read,
    items,
    hasMore: ((pages.at(-1) ?? ownFirst)?.nextCursor ?? null) !== null,
    isLoadingMore,
    loadMoreFailed,
    loadMore: useCallback(() => later.loadMore(fetchLater), [later, fetchLater]),
  }
}
