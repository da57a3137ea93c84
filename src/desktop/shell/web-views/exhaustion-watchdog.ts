import { Effect } from "effect"
import type { Fetch } from "../../common/fetch.ts"
import type { RunFork } from "../../common/run-fork.ts"

export const EXHAUSTION_FAILURE_CLASS = "net::ERR_INSUFFICIENT_RESOURCES"
export const EXHAUSTION_RESET_BASE_GAP_MS = 30_000
export const EXHAUSTION_RESET_MAX_GAP_MS = 960_000
export const UNKNOWN_HOST = "<unknown-host>"

export const failureClassOf = (error: unknown): string => {
  const { message, name } = error instanceof Error ? error : new Error(String(error))
  return /net::ERR_[A-Z0-9_]+/.exec(message)?.[0] ?? name
}

export const hostOf = (url: string): string => URL.parse(url)?.host ?? UNKNOWN_HOST

export interface ExhaustionWatchdog {
  readonly report: (failureClass: string, host: string) => void
  /** Called when the computer wakes up. Failures from before the sleep no longer matter. */
  readonly onWake: (resetBoth: () => void) => void
}

/**
 * Resets the pages' network stack when it runs out of resources, from which it can't recover by itself. A reset ends
 * every stream, so the minimum time between resets grows.
 */
export const makeExhaustionWatchdog = (deps: {
  /** Monotonic. */
  readonly now: () => number
  readonly abortPendingUpstreams: () => void
  readonly resetDefaultSession: Effect.Effect<void>
  readonly runFork: RunFork
}): ExhaustionWatchdog => {
  let lastResetAt: number | undefined
  let gap = EXHAUSTION_RESET_BASE_GAP_MS

  const reset = (failureClass: string, host: string) => {
    const context = { event: "network-reset", session: "default", failureClass, host }
    const steps = [
      Effect.annotateLogs(Effect.logWarning("[desktop] default session exhaustion reset"), context),
      Effect.sync(deps.abortPendingUpstreams),
      deps.resetDefaultSession,
    ]
    // Each step helps by itself, so one that fails must not keep the next from running.
    return Effect.forEach(steps, (step) => Effect.exit(step), { discard: true })
  }

  return {
    report: (failureClass, host) => {
      if (failureClass !== EXHAUSTION_FAILURE_CLASS) return
      const now = deps.now()
      if (lastResetAt !== undefined) {
        const elapsed = now - lastResetAt
        if (elapsed >= 0 && elapsed < gap) return
        if (elapsed >= gap) gap = Math.min(gap * 2, EXHAUSTION_RESET_MAX_GAP_MS)
      }
      lastResetAt = now
      deps.runFork(reset(failureClass, host))
    },
    onWake: (resetBoth) => {
      gap = EXHAUSTION_RESET_BASE_GAP_MS
      deps.abortPendingUpstreams()
      resetBoth()
    },
  }
}

export const withExhaustionReport =
  (fetch: Fetch, report: ExhaustionWatchdog["report"]): Fetch =>
  (url, init) =>
    fetch(url, init).catch((error: unknown) => {
      report(failureClassOf(error), hostOf(url))
      throw error
    })
