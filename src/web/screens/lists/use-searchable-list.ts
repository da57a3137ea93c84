import { useAtomValue } from "@effect/atom-react"
import { useLocation } from "@tanstack/react-router"
import { Atom } from "effect/reactivity"
import { useEffect, useState } from "react"
import { usePagedSearch } from "#web/api/hooks/use-paged-search.ts"

/** What was searched for, by list and history entry. */
const searchesAtom = Atom.keepAlive(Atom.make(() => new Map<string, string>()))

/** Remembers its search for Back, as the URL does the page: whoever opens a wrong result goes on with the next. */
export const useSearchableList = <Item>(
  list: "threads" | "workspaces",
  ...[queryOf, options]: Parameters<typeof usePagedSearch<Item>>
) => {
  const searches = useAtomValue(searchesAtom)
  const entry = useLocation({ select: ({ state }) => `${list} ${state.__TSR_key}` })
  const [initialSearch] = useState(searches.get(entry))
  const paged = usePagedSearch(queryOf, { ...options, initialSearch })
  const { debouncedSearch } = paged.pagination
  useEffect(() => void searches.set(entry, debouncedSearch), [searches, entry, debouncedSearch])
  return paged
}
