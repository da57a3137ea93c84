import { Option, Schema } from "effect"
import { AsyncResult, type Atom, type AtomRegistry } from "effect/reactivity"
import { toRead } from "#web/api/hooks/read.ts"
import { type ThreadNav, ThreadReadStateJson } from "#web/api/threads/thread-nav.ts"
import { makeListenerSet } from "#web/base/listener-set.ts"
import { threadEventLog } from "../events/thread-event-log.ts"
import { LOAD_MORE_FAILED } from "../thread-queries.ts"
import { buildThreadNavModel, type ThreadNavModel } from "./thread-nav-model.ts"
import { type BasePosition, makeRefetchPolicy, replayThreadEvents } from "./thread-nav-replay.ts"

type NavResult = AsyncResult.AsyncResult<ThreadNav, unknown>

interface Deps {
  readonly registry: AtomRegistry.AtomRegistry
  readonly firstPage: Atom.Atom<NavResult>
  readonly fetchPage: (cursor: ThreadReadStateJson) => Promise<ThreadNav>
}

interface ThreadNavState {
  /** Null until the first answer. */
  readonly model: ThreadNavModel | null
  readonly hasFailed: boolean
  readonly loadMoreError: string | null
}

const decodeCursor = Schema.decodeUnknownOption(ThreadReadStateJson)

const cursorAfter = (page: ThreadNav | null) => Option.getOrNull(decodeCursor(page?.nextCursor))

/** The sidebar's lists: the backend's last answer, the pages loaded after it, and the log's events replayed over both. */
export const makeThreadNavStore = ({ registry, firstPage, fetchPage }: Deps) => {
  const listeners = makeListenerSet()
  const policy = makeRefetchPolicy()
  let state: ThreadNavState = { model: null, hasFailed: false, loadMoreError: null }
  let base: ThreadNav | null = null
  let extraPages: ReadonlyArray<ThreadNav> = []
  let loaded: ThreadNavModel | null = null
  let position: BasePosition = { baseSeq: 0, arrivalSeq: 0 }
  let requestSeq = 0
  /** Counts the answers. Pages continue one answer's list and are worthless after the next. */
  let epoch = 0
  let loadingEpoch: number | null = null

  const lastSeq = () => registry.get(threadEventLog).lastSeq

  const publish = (change: Partial<ThreadNavState>) => {
    state = { ...state, ...change }
    listeners.emit()
  }

  const refresh = () => {
    requestSeq = lastSeq()
    registry.refresh(firstPage)
  }

  const replay = () => {
    if (!loaded) return
    const replayed = replayThreadEvents(loaded, registry.get(threadEventLog), position)
    publish({ model: replayed.model })
    if (policy.claimRefetch(replayed, position.baseSeq, epoch)) refresh()
  }

  const rebuild = () => {
    loaded = base && buildThreadNavModel(base, extraPages)
    replay()
  }

  /** Makes `count` more pages follow the kept ones. If one fails, the list stays as it is. */
  const loadPages = async (kept: ReadonlyArray<ThreadNav>, count: number) => {
    const startedIn = epoch
    const pages = [...kept]
    loadingEpoch = startedIn
    try {
      while (pages.length < kept.length + count) {
        const cursor = cursorAfter(pages.at(-1) ?? base)
        if (!cursor) break
        pages.push(await fetchPage(cursor))
        if (epoch !== startedIn) return
      }
    } catch {
      if (epoch === startedIn) publish({ loadMoreError: LOAD_MORE_FAILED })
      return
    } finally {
      if (epoch === startedIn) loadingEpoch = null
    }
    extraPages = pages
    publish({ loadMoreError: null })
    rebuild()
  }

  const takeAnswer = (answer: ThreadNav) => {
    epoch++
    base = answer
    position = { baseSeq: requestSeq, arrivalSeq: lastSeq() }
    publish({ hasFailed: false, loadMoreError: null })
    rebuild()
    if (extraPages.length > 0) void loadPages([], extraPages.length)
  }

  const onResult = (result: NavResult) => {
    const { data, error, isLoading, isRefreshing } = toRead(result)
    if (isLoading || isRefreshing) return
    const answer = error === null ? data : undefined
    policy.settle(answer ? "settled" : "failed")
    if (answer) takeAnswer(answer)
    else publish({ hasFailed: true })
  }

  return {
    getState: (): ThreadNavState => state,
    subscribe: listeners.add,
    refresh,

    loadMore: (): void => {
      if (loadingEpoch !== epoch && cursorAfter(extraPages.at(-1) ?? base)) void loadPages(extraPages, 1)
    },

    /** Starts following the backend and the log, from the log's present end. Returns the function that stops it. */
    connect: (): (() => void) => {
      const stops = [registry.subscribe(threadEventLog, replay), registry.subscribe(firstPage, onResult)]
      const held = registry.get(firstPage)
      requestSeq = lastSeq()
      position = { baseSeq: requestSeq, arrivalSeq: requestSeq }
      base = toRead(held).data ?? null
      publish({ hasFailed: AsyncResult.isFailure(held) })
      rebuild()
      return () => {
        epoch++
        for (const stop of stops) stop()
      }
    },
  }
}
