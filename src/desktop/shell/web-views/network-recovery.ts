import { Effect } from "effect"
import type { RunFork } from "../../common/run-fork.ts"
import type { WebViewSession } from "../../platform/web-view-session.ts"
import { createUpstreamTracker, type UpstreamTracker } from "./bounded-forwarding.ts"
import { type ExhaustionWatchdog, makeExhaustionWatchdog } from "./exhaustion-watchdog.ts"

const RESET_STEPS = ["closeAllConnections", "clearHostResolverCache"] as const
type ResettableSession = Pick<WebViewSession, (typeof RESET_STEPS)[number]>

export const resetSessionNetwork = (session: ResettableSession, label: string): Effect.Effect<void> =>
  Effect.forEach(
    RESET_STEPS,
    (step) =>
      Effect.catch(Effect.tryPromise({ try: () => session[step](), catch: String }), (error) =>
        Effect.logWarning("network reset step failed").pipe(
          Effect.annotateLogs({ event: "network-reset-failed", session: label, step, error }),
        ),
      ),
    { discard: true },
  )

export interface NetworkRecovery {
  readonly tracker: UpstreamTracker
  readonly watchdog: ExhaustionWatchdog
  /** After a sleep: resets the pages' network and the backend client's. */
  readonly resetNetwork: (onReset: () => void) => void
  /** For a wedged backend client: resets its network and leaves the pages' streams alone. */
  readonly resetClientNetwork: (onReset: () => void) => void
}

/** Resets the app's network stacks after a sleep, for a wedged backend client, and when resources are exhausted. */
export const makeNetworkRecovery = (deps: {
  readonly sessions: { readonly default: ResettableSession; readonly mainApi: ResettableSession }
  /** The pages' network also carries the session's token requests, whose answers must not be lost. */
  readonly grantsSettled: Effect.Effect<void>
  readonly monotonicNow: () => number
  readonly runFork: RunFork
}): NetworkRecovery => {
  const { runFork, sessions } = deps
  const resetPages = Effect.andThen(deps.grantsSettled, resetSessionNetwork(sessions.default, "default"))
  const resetClient = resetSessionNetwork(sessions.mainApi, "main-api-client")
  const tracker = createUpstreamTracker()
  const watchdog = makeExhaustionWatchdog({
    now: deps.monotonicNow,
    abortPendingUpstreams: tracker.abortAwaitingHeaders,
    resetDefaultSession: resetPages,
    runFork,
  })

  const announce = (line: string) => runFork(Effect.annotateLogs(Effect.logInfo(line), { event: "network-reset" }))
  const start = (resets: ReadonlyArray<Effect.Effect<void>>, onReset: () => void) =>
    runFork(Effect.map(Effect.all(resets, { concurrency: "unbounded" }), () => onReset()))

  return {
    tracker,
    watchdog,
    resetNetwork: (onReset) => {
      announce("power monitor: resume — resetting network stack")
      watchdog.onWake(() => start([resetPages, resetClient], onReset))
    },
    resetClientNetwork: (onReset) => {
      announce("HTTP wedge watchdog — resetting the client's own network stack")
      start([resetClient], onReset)
    },
  }
}
