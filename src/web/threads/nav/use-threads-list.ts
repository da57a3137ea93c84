import { useAtomRefresh, useAtomValue } from "@effect/atom-react"
import { Option } from "effect"
import { AsyncResult } from "effect/reactivity"
import { useMemo, useState } from "react"
import { isInitialLoading } from "#web/account/read-states.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { pendingArchivesAtom } from "../actions/pending-archives.ts"
import { LOAD_FAILED, LOAD_MORE_FAILED, threadsListQuery } from "../thread-queries.ts"

const requestPage = ApiClient.mutation(ThreadsGroup, "listThreads")

interface Page {
  readonly items: ReadonlyArray<ThreadWire>
  readonly hasMore: boolean
  readonly nextCursor: string | null
}

/** A first page and what was loaded after it, as one. */
interface Loaded {
  readonly first: Page | null
  readonly all: Page | null
  readonly loadMoreError: string | null
}

const startingFrom = (first: Page | null): Loaded => ({ first, all: first, loadMoreError: null })

/** The user's threads, or one workspace's, a page at a time. Each new first page starts the list over. */
export const useThreadsList = ({ workspaceId }: { readonly workspaceId?: string | undefined } = {}) => {
  const query = useMemo(() => threadsListQuery(workspaceId), [workspaceId])
  const result = useAtomValue(query)
  const refreshQuery = useAtomRefresh(query)
  const hidden = useAtomValue(pendingArchivesAtom)

  const first = Option.getOrNull(AsyncResult.value(result))
  const [loaded, setLoaded] = useState(() => startingFrom(first))
  if (loaded.first !== first) setLoaded(startingFrom(first))
  const { all, loadMoreError } = loaded

  /** Dropped when the list has started over since, or a second click has already brought the same page. */
  const settle = (change: Partial<Loaded>) => setLoaded((now) => (now.all === all ? { ...now, ...change } : now))

  const loadMore = (): void => {
    if (!all?.hasMore || all.nextCursor === null) return
    requestPage({ urlParams: { workspaceId, cursor: all.nextCursor } }).then(
      (page) => settle({ all: { ...page, items: [...all.items, ...page.items] }, loadMoreError: null }),
      () => settle({ loadMoreError: LOAD_MORE_FAILED }),
    )
  }

  const hasFailed = AsyncResult.isFailure(result)
  return {
    threads: useMemo(() => all?.items.filter(({ id }) => !hidden.has(id)) ?? [], [all, hidden]),
    hasMore: all?.hasMore ?? false,
    isLoading: isInitialLoading(result),
    error: useMemo(() => (hasFailed ? new Error(LOAD_FAILED) : null), [hasFailed]),
    loadMore,
    loadMoreError,
    refresh: (): void => {
      setLoaded(startingFrom(first))
      refreshQuery()
    },
  }
}
