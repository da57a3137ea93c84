import { useEffect, useRef } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useCursorPages } from "#web/api/hooks/use-cursor-pages.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { ManagedEntry, ManagedPage } from "#web/api/library/library-pages.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { useArtifactEvents } from "../artifacts/use-artifact-events.ts"
import { ARTIFACT_LIBRARY_KEYS } from "../entries/library-keys.ts"

/** The errors for a viewer who isn't an admin (any more). */
export const MANAGED_LIST_BENIGN_ERRORS: ReadonlySet<unknown> = new Set(["OperationNotAllowed", "EntryNotFound"])

const firstPage = ApiClient.query(ArtifactLibraryGroup, "listManaged", {
  urlParams: {},
  reactivityKeys: ARTIFACT_LIBRARY_KEYS,
})
const requestPage = ApiClient.mutation(ArtifactLibraryGroup, "listManaged")

const PAGING = {
  toPage: ({ entries, nextCursor }: ManagedPage) => ({ items: entries, nextCursor }),
  keyOf: ({ ref }: ManagedEntry) => encodeLibraryEntryRef(ref),
  fetchPage: (cursor: string) => requestPage({ urlParams: { cursor } }),
  afterRefresh: "reload",
} as const

/** `roster` is only watched: a removal or a return changes the list without any artifact event. */
export const useManagedEntries = (roster: object | undefined) => {
  const { error, hasMore, isLoadingMore, items, loadMore, loadMoreFailed, refresh } = useCursorPages(firstPage, PAGING)
  useArtifactEvents(refresh)

  const lastRoster = useRef(roster)
  useEffect(() => {
    if (lastRoster.current && roster && roster !== lastRoster.current) refresh()
    lastRoster.current = roster ?? lastRoster.current
  }, [roster, refresh])

  const isRefused = MANAGED_LIST_BENIGN_ERRORS.has(errorTagOf(error))
  return {
    entries: isRefused ? [] : items,
    hasMore: hasMore && !isRefused,
    loadingMore: isLoadingMore,
    loadMoreFailed: loadMoreFailed && !isRefused,
    loadMore,
  }
}
export type ManagedEntries = ReturnType<typeof useManagedEntries>
