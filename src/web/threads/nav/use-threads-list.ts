/*
 * Reads threads a page at a time and leaves out those whose ids are in pendingArchivesAtom. The
 * first page comes from the cached query, later ones from a direct request for the same workspace.
 * Hidden ids are filtered only on the way to the caller, so paging works on the unfiltered items.
 */
import { useAtomValue } from "@effect/atom-react"
import { useMemo } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { Page } from "#web/api/hooks/later-pages.ts"
import { useCursorPages } from "#web/api/hooks/use-cursor-pages.ts"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { pendingArchivesAtom } from "../actions/pending-archives.ts"
import { LOAD_FAILED, LOAD_MORE_FAILED, threadsListQuery } from "../thread-queries.ts"

const requestPage = ApiClient.mutation(ThreadsGroup, "listThreads")

/**
 * When hasMore is false the cursor becomes null even if the backend sent one, so hasMore decides
 * where the list ends.
 */
const toPage = ({ hasMore, items, nextCursor }: Page<ThreadWire> & { readonly hasMore: boolean }) => ({
  items,
  nextCursor: hasMore ? nextCursor : null,
})

const keyOf = ({ id }: ThreadWire) => id

/**
 * One shared instance, so the error keeps its identity from render to render.
 */
const LOAD_ERROR = new Error(LOAD_FAILED)

/** The user's threads, or one workspace's, a page at a time. A refresh reads as many pages again as were loaded. */
export const useThreadsList = ({ workspaceId }: { readonly workspaceId?: string | undefined } = {}) => {
  const list = useCursorPages(threadsListQuery(workspaceId), {
    toPage,
    keyOf,
    fetchPage: (cursor) => requestPage({ urlParams: { workspaceId, cursor } }),
    afterRefresh: "reload",
  })
  const hidden = useAtomValue(pendingArchivesAtom)
  return {
    threads: useMemo(() => list.items.filter(({ id }) => !hidden.has(id)), [list.items, hidden]),
    hasMore: list.hasMore,
    isLoading: list.isLoading,
    error: list.error === null ? null : LOAD_ERROR,
    loadMore: list.loadMore,
    isLoadingMore: list.isLoadingMore,
    loadMoreError: list.loadMoreFailed ? LOAD_MORE_FAILED : null,
    refresh: list.refresh,
  }
}
