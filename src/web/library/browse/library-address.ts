import type { LibraryDisplayType } from "#web/api/library/library-entry.ts"
import type { LibraryTab } from "#web/api/library/library-pages.ts"

/** The library page's query in the URL. */
export interface LibraryAddress {
  readonly search?: string | undefined
  readonly type?: LibraryDisplayType | undefined
  readonly tab?: LibraryTab | undefined
}

/** Default values are omitted. */
export const librarySearchParams = (
  search: LibraryAddress["search"],
  type: LibraryAddress["type"],
  tab: LibraryAddress["tab"],
): LibraryAddress => ({ ...(search && { search }), ...(type && { type }), ...(tab && tab !== "all" && { tab }) })
