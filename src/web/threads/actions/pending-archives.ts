import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"

interface ArchiveState {
  /** How many removals of the thread are under way. */
  readonly pendingArchives: number
  /** One of them has succeeded. The entry then stays, since an older answer may still list the thread. */
  readonly archived: boolean
}

export type PendingArchives = ReadonlyMap<string, ArchiveState>

/** The threads that every list hides. */
export const pendingArchivesAtom = Atom.make<PendingArchives>(new Map())

export const beginArchive = (map: PendingArchives, threadId: string): PendingArchives => {
  const { pendingArchives = 0, archived = false } = map.get(threadId) ?? {}
  return new Map(map).set(threadId, { pendingArchives: pendingArchives + 1, archived })
}

const oneFewer = (state: ArchiveState | undefined): number => Math.max(0, (state?.pendingArchives ?? 0) - 1)

export const confirmArchive = (map: PendingArchives, threadId: string): PendingArchives =>
  new Map(map).set(threadId, { pendingArchives: oneFewer(map.get(threadId)), archived: true })

export const revertArchive = (map: PendingArchives, threadId: string): PendingArchives => {
  const state = map.get(threadId)
  if (!state) return map
  const next = new Map(map)
  if (oneFewer(state) === 0 && !state.archived) next.delete(threadId)
  else next.set(threadId, { ...state, pendingArchives: oneFewer(state) })
  return next
}

export interface Paging {
  readonly total: number
  readonly totalKnown: boolean
  readonly hasSearch: boolean
  /** Counted from 1. */
  readonly page: number
  readonly totalPages: number
}

/** What one page of a numbered list shows while some of its threads, or those of other pages, are on their way out. */
export const visibleThreadsAfterArchives = <Thread extends { readonly id: string }>(
  archives: PendingArchives,
  threads: ReadonlyArray<Thread>,
  { total, totalKnown, hasSearch, page, totalPages }: Paging,
) => {
  const visibleThreads = threads.filter(({ id }) => !archives.has(id))
  const isLeavingElsewhere = ([id, state]: readonly [string, ArchiveState]) =>
    state.pendingArchives > 0 && !state.archived && !threads.some((thread) => thread.id === id)
  // Whether a thread of another page counts among a search's results can't be known.
  const elsewhere = hasSearch ? 0 : [...archives].filter(isLeavingElsewhere).length
  const shownTotal = total - (threads.length - visibleThreads.length) - elsewhere

  const isEmpty = visibleThreads.length === 0
  const allHidden = isEmpty && threads.length > 0
  const fallbackPage = page > 1 ? page - 1 : page < totalPages ? page + 1 : null
  const everyThreadDeleted = totalKnown && ((isEmpty && shownTotal <= 0) || (allHidden && fallbackPage === null))
  return {
    visibleThreads,
    shownTotal,
    everyThreadDeleted,
    pageToShowInstead: allHidden && !everyThreadDeleted ? fallbackPage : null,
  }
}

export const useVisibleThreadsAfterArchives = <Thread extends { readonly id: string }>(
  threads: ReadonlyArray<Thread>,
  paging: Paging,
) => visibleThreadsAfterArchives(useAtomValue(pendingArchivesAtom), threads, paging)
