import { useEffect, useEffectEvent, useState } from "react"
import type { LibraryTab } from "#web/api/library/library-pages.ts"
import { type LibraryAddress, librarySearchParams } from "./library-address.ts"
import { useLibraryEntries } from "./use-library-entries.ts"

export const LIBRARY_SEARCH_DEBOUNCE_MS = 300

/** The search field's text. `sent` is the value last written to the URL, `seen` the value last read from it. */
const useSearchField = (addressSearch: string) => {
  const [field, setField] = useState({ text: addressSearch, sent: addressSearch, seen: addressSearch })
  if (field.seen !== addressSearch) {
    // The URL updates asynchronously, and the user may have typed more by then.
    const isOwnChange = addressSearch === field.sent
    setField({ text: isOwnChange ? field.text : addressSearch, sent: addressSearch, seen: addressSearch })
  }
  return {
    text: field.text,
    isUnsent: field.text !== field.sent,
    setText: (text: string) => setField((held) => ({ ...held, text })),
    markSent: () => setField((held) => ({ ...held, sent: field.text })),
  }
}

/** The library's entries, filtered by the URL's query. `enabled`: a type filter that has no entries on the tab is dropped. */
export const useLibraryBrowse = (
  tab: LibraryTab,
  address: LibraryAddress,
  onAddressChange: (address: LibraryAddress) => void,
  enabled = true,
) => {
  const { search = "", type: displayType } = address
  const list = useLibraryEntries({ tab, search, displayType })
  const field = useSearchField(search)

  const changeAddress = (change: LibraryAddress): void => {
    const next = { ...address, ...change }
    field.markSent()
    onAddressChange(librarySearchParams(field.text, next.type, next.tab))
  }
  const changeFromEffect = useEffectEvent(changeAddress)

  const unsentText = field.isUnsent ? field.text : null
  useEffect(() => {
    if (unsentText === null) return
    const timer = setTimeout(() => changeFromEffect({}), LIBRARY_SEARCH_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [unsentText])

  const loading = !list.error && list.pageTab !== tab
  const hasType = list.facets.some((facet) => facet.displayType === displayType && facet.count > 0)
  const mustDropType = enabled && displayType !== undefined && !loading && !list.error && !hasType
  useEffect(() => {
    if (mustDropType) changeFromEffect({ type: undefined })
  }, [mustDropType])

  const searched = search.trim() !== ""
  return {
    ...list,
    loading,
    searchText: field.text,
    setSearchText: field.setText,
    flushSearch: (): void => void (field.isUnsent && changeAddress({})),
    displayType,
    setDisplayType: (type: LibraryAddress["type"]): void => changeAddress({ type }),
    setTab: (newTab: LibraryTab): void => changeAddress({ tab: newTab }),
    searched,
    narrowed: searched || displayType !== undefined,
  }
}
export type LibraryBrowse = ReturnType<typeof useLibraryBrowse>
