import { Effect } from "effect"
import type { ApiClientError } from "./api-client-error.ts"
import type { ApiRequest } from "./api-transport.ts"

export const WEDGE_FAILURE_THRESHOLD = 3
export const WEDGE_WINDOW_MS = 90_000
export const WEDGE_RESET_COOLDOWN_MS = 60_000
/** A request that hangs counts as a failure each time that it has waited this long: a frozen backend refuses nothing. */
const HANG_MS = 5000

export interface WedgeTrackerDeps {
  /** Resets the network stack of the backend client, and completes when that is done. */
  readonly onWedged: () => Effect.Effect<void>
  readonly onServerUnreachableChanged: (unreachable: boolean) => void
  readonly now?: (() => number) | undefined
}

/**
 * After sleep or a change of network, Electron's network stack may keep using dead connections. Several failures in a
 * row without any response are taken as a sign of that. A request that its caller aborts doesn't count as a failure.
 */
export const makeWedgeTracker = (deps: WedgeTrackerDeps, inFlight: () => number) => {
  const { now = Date.now, onServerUnreachableChanged, onWedged } = deps
  let failures: ReadonlyArray<{ readonly at: number; readonly hasEnded: boolean }> = []
  let wedgeArmed = true
  let unreachable = false
  let lastResetAt = -Infinity

  const setUnreachable = (value: boolean): void => {
    if (unreachable === value) return
    unreachable = value
    onServerUnreachableChanged(value)
  }

  const noteAnswer = Effect.sync(() => {
    failures = []
    wedgeArmed = true
    setUnreachable(false)
  })

  const noteFailure = (hasEnded: boolean): void => {
    const time = now()
    failures = [...failures.filter(({ at }) => time - at <= WEDGE_WINDOW_MS), { at: time, hasEnded }]
    if (failures.length >= WEDGE_FAILURE_THRESHOLD) setUnreachable(true)
  }

  const noteHanging = Effect.forever(
    Effect.delay(
      Effect.sync(() => noteFailure(false)),
      HANG_MS,
    ),
  )

  /** The reset ends all requests. So those that still wait, and may just be slow, don't count towards it. */
  const countEnded = (): number => failures.filter(({ hasEnded }) => hasEnded).length

  /** Returns whether this failure shows that the transport is wedged. */
  const noteWedgeFailure = (): boolean => {
    noteFailure(true)
    if (countEnded() < WEDGE_FAILURE_THRESHOLD || !wedgeArmed) return false
    wedgeArmed = false
    return true
  }

  /** Returns whether the network was reset. */
  const resetNetwork = Effect.fnUntraced(function* ({ method, path }: ApiRequest) {
    yield* Effect.logWarning("desktop main-process HTTP transport wedged").pipe(
      Effect.annotateLogs({
        event: "desktop.http.wedged",
        consecutiveFailures: countEnded(),
        windowMs: WEDGE_WINDOW_MS,
        lastMethod: method,
        lastPath: path,
        inFlight: inFlight(),
      }),
    )
    const remainingMs = lastResetAt + WEDGE_RESET_COOLDOWN_MS - now()
    if (remainingMs > 0) {
      yield* Effect.logWarning("desktop main-process HTTP wedge reset skipped — still in cooldown").pipe(
        Effect.annotateLogs({ event: "desktop.http.wedged.reset_skipped", remainingMs }),
      )
      return false
    }
    lastResetAt = now()
    yield* onWedged()
    return true
  })

  const sendTracked = <A>(request: ApiRequest, sendOnce: Effect.Effect<A, ApiClientError>) => {
    const send = Effect.raceFirst(sendOnce, noteHanging)
    return send.pipe(
      Effect.catch(
        Effect.fnUntraced(function* (error) {
          const { idempotent = request.method === "GET" } = request
          const wasReset = noteWedgeFailure() && (yield* resetNetwork(request))
          return yield* wasReset && idempotent ? Effect.mapError(send, () => error) : Effect.fail(error)
        }),
      ),
      Effect.tap(noteAnswer),
    )
  }

  return { sendTracked }
}
