import { Effect } from "effect"
import type { RunFork } from "../common/run-fork.ts"
import type { Cancel, Schedule } from "../common/timers.ts"
import type { LifecycleHook } from "../shell/lifecycle-hook.ts"

export interface SessionFence {
  /** False once the session in which the cycle began has ended. Its results must be discarded then. */
  readonly isCurrent: () => boolean
}

export interface SessionPollDeps {
  readonly isSessionReady: () => boolean
  /** Increases whenever a session ends. */
  readonly sessionEpoch: () => number
  readonly scheduleInterval: Schedule
  readonly runFork: RunFork
}

export interface SessionFencedPoll {
  readonly hook: Required<LifecycleHook>
  readonly pollNow: () => void
  /** For a change that a cycle in progress may have missed: polls now, or once that cycle has ended. */
  readonly pollAfresh: () => void
}

/** Polls while someone is signed in, one cycle at a time. Ticks during a cycle are skipped, not queued. */
export const makeSessionFencedPoll = (
  deps: SessionPollDeps & {
    readonly intervalMs: number
    readonly immediate?: boolean
    readonly poll: (fence: SessionFence) => Effect.Effect<void>
  },
): SessionFencedPoll => {
  const { isSessionReady, sessionEpoch } = deps
  let running = false
  let isOutdated = false
  let cancelInterval: Cancel | undefined

  const tick = (): void => {
    if (running || !isSessionReady()) return
    running = true
    isOutdated = false
    const epoch = sessionEpoch()
    const fence = { isCurrent: () => isSessionReady() && sessionEpoch() === epoch }
    const finish = Effect.sync(() => {
      running = false
      // The next session's first tick may have been skipped while this cycle ran.
      if (isOutdated || sessionEpoch() !== epoch) tick()
    })
    deps.runFork(Effect.suspend(() => deps.poll(fence)).pipe(Effect.ensuring(finish)))
  }

  return {
    pollNow: tick,
    pollAfresh: () => {
      isOutdated = running
      tick()
    },
    hook: {
      initialize: Effect.sync(() => {
        cancelInterval = deps.scheduleInterval(tick, deps.intervalMs)
        if (deps.immediate) tick()
      }),
      shutdown: Effect.sync(() => cancelInterval?.()),
    },
  }
}
