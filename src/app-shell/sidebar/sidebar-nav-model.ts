import { type ReactNode, useCallback, useLayoutEffect, useMemo, useRef } from "react"
import { compareIdsDescending } from "#web/threads/nav/thread-nav-model.ts"
import type { PinnedThreadNavRow, ThreadNavRow } from "#web/threads/nav/thread-nav-rows.ts"
import { useThreadNav } from "#web/threads/nav/use-thread-nav.ts"

/** A pinned item that isn't a thread. Its own room renders the row; the sidebar only places it. */
export interface PinnedItemRow {
  readonly kind: "artifact" | "automation"
  readonly id: string
  readonly pinnedAt: number
  readonly content: ReactNode
}

export type SidebarNavRow = PinnedThreadNavRow | PinnedItemRow

export interface NavListStatus {
  readonly failed: boolean
  readonly hasMore: boolean
  readonly loadMoreError: string | null
  readonly onLoadMore: () => void
  readonly onRetry: () => void
}

export interface SidebarLists {
  readonly pinned: ReadonlyArray<SidebarNavRow>
  readonly recents: ReadonlyArray<ThreadNavRow>
  readonly isLoading: boolean
  readonly navListStatus: NavListStatus
}

export interface OtherPins {
  /** In the order of the library. */
  readonly pinnedArtifacts?: ReadonlyArray<PinnedItemRow> | undefined
  readonly pinnedAutomations?: ReadonlyArray<PinnedItemRow> | undefined
}

const comparePins = (one: SidebarNavRow, other: SidebarNavRow): number =>
  other.pinnedAt - one.pinnedAt || compareIdsDescending(one.id, other.id)

/** Merges the lists, the latest pin first. Threads and artifacts keep the order in which the backend returned them. */
export const mergePinnedItems = (
  threads: ReadonlyArray<PinnedThreadNavRow>,
  { pinnedArtifacts = [], pinnedAutomations = [] }: OtherPins,
): ReadonlyArray<SidebarNavRow> => {
  const queues: Array<Array<SidebarNavRow>> = [
    [...threads],
    [...pinnedArtifacts],
    pinnedAutomations.toSorted(comparePins),
  ]
  const merged: Array<SidebarNavRow> = []
  for (;;) {
    const [next] = queues.filter((queue) => queue.length > 0).toSorted(([one], [other]) => comparePins(one!, other!))
    if (!next) return merged
    merged.push(next.shift()!)
  }
}

export const useSidebarNavModel = ({ pinnedArtifacts, pinnedAutomations }: OtherPins) => {
  const { pinned, recents, isLoading, error, hasMore, loadMoreError, loadMore, refresh } = useThreadNav()
  const failed = error !== null

  // Read through a ref: a callback that changed with the rows would render them all.
  const latest = useRef({ pinned, recents })
  useLayoutEffect(() => {
    latest.current = { pinned, recents }
  })
  const workspaceOf = useCallback((threadId: string): string | null => {
    const { pinned, recents } = latest.current
    return [...pinned, ...recents].find(({ id }) => id === threadId)?.workspaceId ?? null
  }, [])

  return {
    pinned: useMemo(
      () => mergePinnedItems(pinned, { pinnedArtifacts, pinnedAutomations }),
      [pinned, pinnedArtifacts, pinnedAutomations],
    ),
    recents,
    isLoading,
    status: useMemo<NavListStatus>(
      () => ({ failed, hasMore, loadMoreError, onLoadMore: loadMore, onRetry: refresh }),
      [failed, hasMore, loadMoreError, loadMore, refresh],
    ),
    workspaceOf,
  }
}
