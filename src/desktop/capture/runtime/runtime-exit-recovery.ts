import { Duration, Effect } from "effect"
import type { RuntimeRecoveredBy } from "#contract/capture/capture-health.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import { logError, logInfo, logWarning, orLogCrash } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskGroup } from "../../common/task-group.ts"
import type { RecallSdk, SidecarExit } from "../sdk/recall-sdk.ts"

export const DEFAULT_SDK_RESTART_GRACE = Duration.seconds(10)
const RECORDING_POLL = Duration.seconds(1)
export const MAX_SDK_RESTART_ROUNDS = 3
export const DEFAULT_APP_RECOVERY_LIMIT = { recoveries: 3, windowMs: 600_000 }

/** A series of exits in quick succession, with the details of the first one. */
export interface RuntimeExitEpisode extends SidecarExit {
  readonly exits: number
  readonly recoveredBy: RuntimeRecoveredBy
}

export interface RuntimeExitRecovery {
  readonly start: () => void
  readonly stop: Effect.Effect<void>
  readonly isUnderWay: () => boolean
  readonly onEpisodeSettled: (listener: (episode: RuntimeExitEpisode) => void) => Unsubscribe
}

export interface RuntimeExitRecoveryDeps {
  readonly onUnexpectedExit: RecallSdk["onUnexpectedExit"]
  readonly isSdkRunning: Effect.Effect<boolean>
  /** Returns whether the SDK is initialized afterwards. */
  readonly reinitialize: Effect.Effect<boolean>
  /** Takes the runtime down without starting it again. */
  readonly release: Effect.Effect<void>
  readonly endRecording: Effect.Effect<void>
  readonly isRecording: () => boolean
  readonly runFork: RunFork
  readonly monotonicNowMs?: (() => number) | undefined
  readonly sdkRestartGrace?: Duration.Input
  readonly appRecoveryLimit?: typeof DEFAULT_APP_RECOVERY_LIMIT
}

interface Episode {
  exits: number
  /** Set when it is known whether the SDK has restarted the sidecar. A further exit belongs to the next episode. */
  decided: boolean
}

/**
 * Handles unexpected exits of the SDK's sidecar process: ends the recording, gives the SDK time to restart the sidecar,
 * and reinitializes the SDK if it doesn't.
 */
export const makeRuntimeExitRecovery = ({
  appRecoveryLimit = DEFAULT_APP_RECOVERY_LIMIT,
  monotonicNowMs = () => performance.now(),
  sdkRestartGrace = DEFAULT_SDK_RESTART_GRACE,
  ...deps
}: RuntimeExitRecoveryDeps): RuntimeExitRecovery => {
  const settled = makeListenerRegistry<RuntimeExitEpisode>()
  const work = makeTaskGroup(deps.runFork)
  const endRecording = orLogCrash("Recall SDK sidecar exit: ending the recording failed")(deps.endRecording)
  let subscription: Unsubscribe | null = null
  let current: Episode | null = null
  let followUp: SidecarExit | null = null
  let appRecoveriesAt: ReadonlyArray<number> = []

  const sdkRestartsItself = Effect.fnUntraced(function* (episode: Episode) {
    for (let round = 0; round < MAX_SDK_RESTART_ROUNDS; round++) {
      yield* Effect.sleep(sdkRestartGrace)
      const exitsBefore = episode.exits
      if (!(yield* deps.isSdkRunning)) return false
      // After a further exit, the answer came from a sidecar that is gone again.
      if (episode.exits === exitsBefore) return true
    }
    return false
  })

  const recoverByApp = Effect.gen(function* (): Effect.fn.Return<RuntimeRecoveredBy> {
    if (deps.isRecording()) {
      yield* logWarning("Recall SDK sidecar exit: not re-initializing while a recording is active")
      // A start that was under way when the sidecar exited. It fails soon, or proves that the sidecar is back.
      do yield* Effect.sleep(RECORDING_POLL)
      while (deps.isRecording())
      if (yield* deps.isSdkRunning) return "sdk"
    }
    const { recoveries: limit, windowMs } = appRecoveryLimit
    const now = monotonicNowMs()
    appRecoveriesAt = appRecoveriesAt.filter((at) => now - at < windowMs)
    if (appRecoveriesAt.length >= limit) {
      const spent = { recoveries: appRecoveriesAt.length, windowMs }
      yield* logError("Recall SDK sidecar keeps exiting: recovery limit reached, not re-initializing", spent)
      yield* deps.release
      return "none"
    }
    appRecoveriesAt = [...appRecoveriesAt, now]
    return (yield* deps.reinitialize) ? "app" : "none"
  })

  const recover = Effect.fnUntraced(function* (exit: SidecarExit, episode: Episode) {
    yield* endRecording
    // The SDK restarts only a sidecar that crashed.
    const restarted = !exit.clean && (yield* sdkRestartsItself(episode))
    episode.decided = true
    const recoveredBy = restarted ? "sdk" : yield* recoverByApp
    const outcome = { recoveredBy, exits: episode.exits } as const
    yield* recoveredBy === "none"
      ? logError("Recall SDK sidecar not recovered: auto meeting-detection is OFF until the next trigger", outcome)
      : logInfo("Recall SDK sidecar recovered", outcome)
    return { ...exit, ...outcome }
  })

  const runEpisodes = Effect.fnUntraced(function* (first: SidecarExit) {
    let exit: SidecarExit | null = first
    while (exit) {
      current = { exits: 1, decided: false }
      settled.emit(
        yield* Effect.ensuring(
          recover(exit, current),
          Effect.sync(() => (current = null)),
        ),
      )
      exit = followUp
      followUp = null
    }
  })

  const handleExit = (exit: SidecarExit) => {
    deps.runFork(logError("Recall SDK sidecar exited unexpectedly", { ...exit, uptimeMs: Math.round(exit.uptimeMs) }))
    if (!current) work.start(runEpisodes(exit))
    else if (current.decided) followUp ??= exit
    else {
      current.exits++
      work.start(endRecording)
    }
  }

  return {
    start: () => void (subscription ??= deps.onUnexpectedExit(handleExit)),
    stop: Effect.sync(() => {
      subscription?.()
      subscription = null
      followUp = null
      work.interrupt()
    }),
    isUnderWay: () => current !== null,
    onEpisodeSettled: settled.add,
  }
}
