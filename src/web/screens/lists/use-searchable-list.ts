import { useEffect } from "react"
import { usePagedSearch } from "#web/api/hooks/use-paged-search.ts"
import { useHistoryState } from "#web/base/layout/use-history-state.ts"

/** Remembers its search for Back, as the URL does the page. */
export const useSearchableList = <Item>(
  list: "threads" | "workspaces",
  ...[queryOf, options]: Parameters<typeof usePagedSearch<Item>>
) => {
  const [initialSearch, keepSearch] = useHistoryState(`search of ${list}`, "")
  const paged = usePagedSearch(queryOf, { ...options, initialSearch })
  const { debouncedSearch } = paged.pagination
  useEffect(() => keepSearch(debouncedSearch), [keepSearch, debouncedSearch])
  return paged
}
