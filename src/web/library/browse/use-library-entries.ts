import { useState } from "react"
import { clipped } from "#contract/common/text.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useCursorPages } from "#web/api/hooks/use-cursor-pages.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { LibraryEntry } from "#web/api/library/library-entry.ts"
import {
  LIBRARY_SEARCH_MAX,
  type LibraryListQuery,
  type LibraryPage,
  type LibraryTab,
} from "#web/api/library/library-pages.ts"
import { useArtifactEvents } from "../artifacts/use-artifact-events.ts"
import { ARTIFACT_LIBRARY_KEYS } from "../entries/library-keys.ts"

const requestPage = ApiClient.mutation(ArtifactLibraryGroup, "listEntries")
const toPage = ({ entries, nextCursor }: LibraryPage) => ({ items: entries, nextCursor })
const keyOf = ({ ref }: LibraryEntry) => encodeLibraryEntryRef(ref)

const NOTHING_SHOWN = { page: { entries: [], facets: [] }, tab: null }

/** The library a page at a time. A refresh reads as many pages again as were loaded. */
export const useLibraryEntries = ({ displayType, search = "", tab }: Omit<LibraryListQuery, "cursor">) => {
  const urlParams = { tab, search: clipped(search.trim(), LIBRARY_SEARCH_MAX) || undefined, displayType }
  const list = useCursorPages(
    ApiClient.query(ArtifactLibraryGroup, "listEntries", { urlParams, reactivityKeys: ARTIFACT_LIBRARY_KEYS }),
    {
      toPage,
      keyOf,
      fetchPage: (cursor) => requestPage({ urlParams: { ...urlParams, cursor } }),
      afterRefresh: "reload",
    },
  )
  useArtifactEvents(list.refresh)

  // The last page stands in until a new search has its own. An empty one doesn't: "no match" would be a guess.
  const [last, setLast] = useState<{ readonly page: LibraryPage; readonly tab: LibraryTab } | null>(null)
  if (list.data && list.data !== last?.page) setLast({ page: list.data, tab })
  const standIn = last && last.page.entries.length > 0 ? last : NOTHING_SHOWN
  const shown = list.data ? { page: list.data, tab } : standIn

  return {
    entries: list.data ? list.items : shown.page.entries,
    facets: shown.page.facets,
    /** The tab that the shown entries were read for. */
    pageTab: shown.tab,
    loading: list.isLoading && shown.tab === null,
    error: list.error !== null && !list.data,
    refresh: list.refresh,
    hasMore: list.hasMore,
    loadingMore: list.isLoadingMore,
    loadMoreFailed: list.loadMoreFailed,
    loadMore: list.loadMore,
  }
}
