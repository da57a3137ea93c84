import { useEffect, useEffectEvent, useMemo, useState } from "react"
import type { Query } from "./read.ts"
import { useQuery } from "./use-query.ts"

export const PAGED_SEARCH_DEBOUNCE_MS = 300

export interface PageRequest {
  readonly page: number
  readonly pageSize: number
  readonly search?: string
}

interface Options {
  readonly pageSize: number
  /** The page in the URL. */
  readonly page: number
  /** Writes the page back into the URL. */
  readonly onPageChange: (page: number, options: { readonly replace: boolean }) => void
  readonly initialSearch?: string | undefined
}

interface NumberedPage<Item> {
  readonly items: ReadonlyArray<Item>
  readonly total: number
}

const NO_ITEMS: ReadonlyArray<never> = []

/** The one pager for lists with numbered pages, with a search that runs on the server. */
export const usePagedSearch = <Item>(
  queryOf: (request: PageRequest) => Query<NumberedPage<Item>>,
  { pageSize, page: urlPage, onPageChange, initialSearch = "" }: Options,
) => {
  const [searchQuery, setSearchQuery] = useState(initialSearch)
  const [debouncedSearch, setDebouncedSearch] = useState(initialSearch)
  const [total, setTotal] = useState<number | null>(null)

  const totalPages = Math.max(1, Math.ceil((total ?? 0) / pageSize))
  const page = total === null ? urlPage : Math.min(urlPage, totalPages)
  const request = { page, pageSize, ...(debouncedSearch !== "" && { search: debouncedSearch }) }
  const read = useQuery(queryOf(request))
  // Until the URL has changed too, the total can only shrink: the cached total of an earlier page would lead back to
  // the empty page.
  const maxTotal = total !== null && page < urlPage ? total : Infinity
  if (read.data && read.data.total !== total && read.data.total < maxTotal) setTotal(read.data.total)

  const replacePage = useEffectEvent((next: number) => {
    if (next !== urlPage) onPageChange(next, { replace: true })
  })
  useEffect(() => {
    if (searchQuery === debouncedSearch) return
    const timer = setTimeout(() => {
      setDebouncedSearch(searchQuery)
      replacePage(1)
    }, PAGED_SEARCH_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [searchQuery, debouncedSearch])
  useEffect(() => {
    if (page !== urlPage) replacePage(page)
  }, [page, urlPage])

  const goToPage = (next: number): void => onPageChange(Math.min(Math.max(next, 1), totalPages), { replace: false })
  const hasFailed = read.error !== null && read.data === undefined
  return {
    items: read.data?.items ?? NO_ITEMS,
    total: total ?? 0,
    totalKnown: total !== null,
    pagination: {
      page,
      totalPages,
      pageSize,
      goToPage,
      goNext: (): void => void (page < totalPages && goToPage(page + 1)),
      goPrev: (): void => void (page > 1 && goToPage(page - 1)),
      searchQuery,
      debouncedSearch,
      setSearchQuery,
    },
    isLoading: read.isLoading,
    isRefreshing: read.isRefreshing,
    error: useMemo(() => (hasFailed ? new Error("Failed to load data") : null), [hasFailed]),
    refetch: read.refresh,
  }
}
