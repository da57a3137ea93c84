import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { use, useLayoutEffect, useMemo, useState, useSyncExternalStore } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { pendingArchivesAtom } from "../actions/pending-archives.ts"
import { LOAD_FAILED, threadNavQuery } from "../thread-queries.ts"
import { newThreadIdAtom, openThreadAtom } from "./open-thread.ts"
import type { ThreadNavModel } from "./thread-nav-model.ts"
import { NO_ROWS, projectThreadNavRows, reuseUnchangedRows, type ThreadNavRows } from "./thread-nav-rows.ts"
import { makeThreadNavStore } from "./thread-nav-store.ts"

const requestPage = ApiClient.mutation(ThreadNavGroup, "getThreadNav")

const makeRowMemory = () => {
  let rows = NO_ROWS
  return (next: ThreadNavRows): ThreadNavRows => (rows = reuseUnchangedRows(rows, next))
}

const useRows = (model: ThreadNavModel | null): ThreadNavRows => {
  const open = useAtomValue(openThreadAtom)
  const newThreadId = useAtomValue(newThreadIdAtom)
  const hiddenIds = useAtomValue(pendingArchivesAtom)
  const [remember] = useState(makeRowMemory)
  return useMemo(() => {
    if (!model) return NO_ROWS
    const openThreadId = open?.threadId ?? null
    const viewedThreadId = open?.showing ? openThreadId : null
    return remember(projectThreadNavRows(model, { openThreadId, viewedThreadId, newThreadId, hiddenIds }))
  }, [model, open, newThreadId, hiddenIds, remember])
}

/** The pinned and the recent threads, kept current by the event log. A failed read keeps the last good rows. */
export const useThreadNav = () => {
  const registry = use(RegistryContext)
  const store = useMemo(
    () =>
      makeThreadNavStore({
        registry,
        firstPage: threadNavQuery,
        fetchPage: (cursor) => requestPage({ urlParams: { cursor } }),
      }),
    [registry],
  )
  useLayoutEffect(() => store.connect(), [store])
  const { model, hasFailed, loadMoreError } = useSyncExternalStore(store.subscribe, store.getState)
  // Reads the lists again: the event that asked for them doesn't come a second time.
  useQuery(hasFailed ? threadNavQuery : null)

  return {
    ...useRows(model),
    isLoading: model === null && !hasFailed,
    error: useMemo(() => (hasFailed ? new Error(LOAD_FAILED) : null), [hasFailed]),
    hasMore: model !== null && model.nextCursor !== null,
    loadMore: store.loadMore,
    loadMoreError,
    refresh: store.refresh,
  }
}
