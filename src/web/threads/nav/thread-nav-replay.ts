import type { ThreadEventLog } from "../events/thread-event-log.ts"
import { isListed, reduceThreadEvent, type ThreadNavModel } from "./thread-nav-model.ts"

/** Where the backend's last answer stands in the log. */
export interface BasePosition {
  /** The answer was asked for after this event, so it contains all up to here. */
  readonly baseSeq: number
  /** The last event when the answer arrived. It may or may not contain those in between. */
  readonly arrivalSeq: number
}

export interface Replay {
  readonly model: ThreadNavModel
  /** The log has already dropped events that the answer doesn't contain. */
  readonly hasLostEvents: boolean
  /** The last event that the model couldn't follow, or 0. */
  readonly refetchSeq: number
  /** For each thread that is missing from the loaded pages, the last event that said so. */
  readonly unlisted: ReadonlyMap<string, number>
}

export const replayThreadEvents = (
  loaded: ThreadNavModel,
  log: ThreadEventLog,
  { baseSeq, arrivalSeq }: BasePosition,
): Replay => {
  let model = loaded
  let refetchSeq = 0
  const unlisted = new Map<string, number>()
  for (const { seq, event } of log.entries) {
    if (seq <= baseSeq) continue
    const reduction = reduceThreadEvent(model, event)
    model = reduction.model
    // A title has no time, so nothing tells whether the answer's own is the newer one.
    const mayBeStale = event.type === "thread_titled" && seq <= arrivalSeq
    if (reduction.unlistedThreadId !== undefined) unlisted.set(reduction.unlistedThreadId, seq)
    else if (reduction.refetch || mayBeStale) refetchSeq = seq
  }
  const oldestSeq = log.entries[0]?.seq ?? log.lastSeq + 1
  return { model, refetchSeq, unlisted, hasLostEvents: oldestSeq > baseSeq + 1 }
}

interface UnlistedThread {
  readonly state: "pending" | "settled" | "failed"
  readonly seq: number
  /** The epoch in which it was asked for a second time. */
  readonly retryEpoch?: number | undefined
}

/** Remembers what the backend has been asked about, so that no event, replayed however often, makes it ask twice. */
export const makeRefetchPolicy = () => {
  const unlistedThreads = new Map<string, UnlistedThread>()
  let handledRefetchSeq = 0
  let handledLossSeq: number | undefined

  const noteUnlisted = (threadId: string, seq: number, epoch: number): boolean => {
    const known = unlistedThreads.get(threadId)
    const mayRetry = known?.state === "failed" && known.seq < seq && known.retryEpoch !== epoch
    if (known && !mayRetry) return false
    unlistedThreads.set(threadId, { state: "pending", seq, retryEpoch: known && epoch })
    return true
  }

  return {
    /** True when the backend has to be asked again. The caller then does so. */
    claimRefetch: (replay: Replay, baseSeq: number, epoch: number): boolean => {
      for (const id of unlistedThreads.keys()) if (isListed(replay.model, id)) unlistedThreads.delete(id)
      let isDue = replay.refetchSeq > handledRefetchSeq || (replay.hasLostEvents && baseSeq !== handledLossSeq)
      for (const [id, seq] of replay.unlisted) {
        // A later event may have brought the thread in; asking for it then would repeat with every replay.
        if (!isListed(replay.model, id) && noteUnlisted(id, seq, epoch)) isDue = true
      }
      if (replay.hasLostEvents) handledLossSeq = baseSeq
      handledRefetchSeq = Math.max(handledRefetchSeq, replay.refetchSeq)
      return isDue
    },

    settle: (state: "settled" | "failed"): void => {
      for (const [id, thread] of unlistedThreads) {
        if (thread.state === "pending") unlistedThreads.set(id, { ...thread, state })
      }
    },
  }
}
