import { makeListenerSet } from "#web/base/listener-set.ts"

export interface Page<Item> {
  readonly items: ReadonlyArray<Item>
  /** Null on the last page. */
  readonly nextCursor: string | null
}

/**
 * What happens to the later pages when the first page is refreshed. "reload": the same number of pages is fetched again,
 * and replaces the old ones in one step. "keep": they stay, and so do the items that moved off the first page, unless
 * that would leave a gap; for lists that grow, such as messages. "join": they stay, including one that is still loading,
 * if the new first page ends where an old page did, and are dropped otherwise; for a first page that is refreshed at the
 * length of the whole list.
 */
export type AfterRefresh = "reload" | "keep" | "join"

export interface LaterPagesState<Item> {
  readonly pages: ReadonlyArray<Page<Item>>
  readonly isLoadingMore: boolean
  readonly loadMoreFailed: boolean
}

export type FetchPage<Item> = (cursor: string) => Promise<Page<Item>>

const NO_PAGES: LaterPagesState<never> = { pages: [], isLoadingMore: false, loadMoreFailed: false }

export interface ListOrder<Item> {
  readonly keyOf: (item: Item) => string
  /** Later pages go before the first. */
  readonly prepend: boolean
}

/** The items that new ones have pushed off the first page. Null when its two versions have no item in common. */
const slidOff = <Item>(previous: Page<Item>, page: Page<Item>, { keyOf, prepend }: ListOrder<Item>) => {
  const keys = new Set(page.items.map(keyOf))
  const stays = previous.items.map((item) => keys.has(keyOf(item)))
  if (!stays.includes(true)) return null
  return prepend ? previous.items.slice(0, stays.indexOf(true)) : previous.items.slice(stays.lastIndexOf(true) + 1)
}

/** The pages after the first one of one list. */
export const makeLaterPages = <Item>(order: ListOrder<Item>) => {
  const changes = makeListenerSet()
  let state: LaterPagesState<Item> = NO_PAGES
  let first: Page<Item> | undefined
  /**
   * The number of pages that the user has requested. After a failed reload it is higher than the number of loaded
   * pages.
   */
  let wanted = 0
  let generation = 0

  const set = (change: Partial<LaterPagesState<Item>>) => {
    state = { ...state, ...change }
    changes.emit()
  }

  const drop = (): void => {
    generation++
    wanted = 0
    if (state.pages.length > 0 || state.isLoadingMore || state.loadMoreFailed) set(NO_PAGES)
  }

  const fetchWanted = async (kept: ReadonlyArray<Page<Item>>, fetchPage: FetchPage<Item>) => {
    const own = ++generation
    const fetched: Array<Page<Item>> = []
    let cursor = (kept.at(-1) ?? first)?.nextCursor ?? null
    let loadMoreFailed = false
    const missing = Math.max(1, wanted - kept.length)
    const held = state.pages.length
    set({ isLoadingMore: true, loadMoreFailed })
    try {
      while (cursor !== null && fetched.length < missing) {
        const page = await fetchPage(cursor)
        if (own !== generation) return
        fetched.push(page)
        cursor = page.nextCursor
      }
    } catch {
      // The list shows the failure and offers a retry.
      loadMoreFailed = true
    }
    if (own !== generation) return
    // In "keep" mode a refresh may have put a page before the kept ones meanwhile.
    const pages = [...state.pages.slice(0, state.pages.length - held), ...kept, ...fetched]
    wanted = Math.max(wanted, pages.length)
    set({ pages, isLoadingMore: false, loadMoreFailed })
  }

  /** In "keep" mode: the pages that remain after a new first page. Null if they would leave a gap. */
  const pagesBehind = (page: Page<Item>): LaterPagesState<Item>["pages"] | null => {
    if (!first || page === first) return state.pages
    const items = slidOff(first, page, order)
    return items?.length ? [{ ...first, items }, ...state.pages] : items && state.pages
  }

  return {
    subscribe: changes.add,
    getState: () => state,
    pagesBehind,

    loadMore: (fetchPage: FetchPage<Item>): void => {
      const cursor = (state.pages.at(-1) ?? first)?.nextCursor ?? null
      if (!state.isLoadingMore && cursor !== null) void fetchWanted(state.pages, fetchPage)
    },

    setFirst: (page: Page<Item> | undefined, afterRefresh: AfterRefresh, fetchPage: FetchPage<Item>): void => {
      const previous = first
      const kept = page && afterRefresh === "keep" ? pagesBehind(page) : null
      first = page
      if (!previous || previous === page) return
      const hasLater = state.pages.length > 0
      if (!page) drop()
      else if (afterRefresh === "join") {
        if (![previous, ...state.pages].some(({ nextCursor }) => nextCursor === page.nextCursor)) drop()
      } else if (afterRefresh === "keep") {
        if (!kept) drop()
        else if (kept !== state.pages) set({ pages: kept })
      } else if (hasLater && page.nextCursor !== null) void fetchWanted([], fetchPage)
      else drop()
    },
  }
}
