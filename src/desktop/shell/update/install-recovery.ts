import { Effect } from "effect"
import type { UpdateInfo } from "#contract/shell/update.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { InstallLifecycle } from "./install-lifecycle.ts"
import { infoOfVersion } from "./staged-releases.ts"

export interface InstallRecoveryDependencies {
  readonly lifecycle: InstallLifecycle
  readonly hasStagedVersion: () => boolean
  readonly stagedInfo: () => UpdateInfo | undefined
  readonly clearCache: Effect.Effect<void>
  /** Returns whether a release is staged again. */
  readonly recheckAndRestage: Effect.Effect<boolean>
  /** The pause before an automatic attempt, in milliseconds. */
  readonly backoff: (attempt: number) => number
  readonly notifyInstallFailed: (info: UpdateInfo) => void
  readonly runFork: RunFork
}

export interface InstallRecovery {
  readonly markInstallRequested: () => void
  readonly onError: (error: unknown) => void
  /** Retries at the user's request. Returns whether a retry has started. */
  readonly retryNow: () => boolean
}

/** Reacts to a failed installation on macOS by clearing the installer's cache and staging the release again. */
export const makeInstallRecovery = (deps: InstallRecoveryDependencies): InstallRecovery => {
  const { hasStagedVersion, lifecycle, runFork } = deps

  const heal = (pause: Effect.Effect<void>) =>
    runFork(
      deps.clearCache.pipe(
        Effect.andThen(pause),
        Effect.andThen(deps.recheckAndRestage),
        Effect.catchCause((cause) => Effect.logError("InstallRecovery: heal pipeline failed", cause)),
        Effect.ensuring(Effect.sync(lifecycle.healSettled)),
      ),
    )

  return {
    markInstallRequested: lifecycle.requestInstall,
    onError: (error) => {
      runFork(Effect.logError("InstallRecovery: updater error", error))
      const decision = lifecycle.onError(hasStagedVersion())
      if (decision._tag === "Heal") heal(Effect.sleep(deps.backoff(decision.attempt)))
      if (decision._tag === "GiveUp") deps.notifyInstallFailed(infoOfVersion(deps.stagedInfo()?.version ?? ""))
    },
    retryNow: () => {
      const isStarted = lifecycle.requestRetry(hasStagedVersion())._tag === "Heal"
      if (isStarted) heal(Effect.void)
      return isStarted
    },
  }
}
