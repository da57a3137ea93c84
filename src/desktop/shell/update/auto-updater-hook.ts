import { Effect, Fiber } from "effect"
import type { SendToPage } from "#contract/bridge/channel-schemas.ts"
import { UpdateError } from "#contract/shell/desktop-errors.ts"
import type { UpdateManagedInstallResponse, UpdateMode } from "#contract/shell/update.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { UpdateService } from "../../platform/update-service.ts"
import type { ApiClient } from "../backend/api-client.ts"
import type { LifecycleHook } from "../lifecycle-hook.ts"
import { type AutoUpdater, type CheckOptions, makeAutoUpdater, type UpdateCheck } from "./auto-updater.ts"
import { makeDiagnosticsReporter } from "./diagnostics-reporter.ts"
import { installRetryBackoff, makeInstallLifecycle, makeInstallRetryPolicy } from "./install-lifecycle.ts"
import { type InstallRecovery, makeInstallRecovery } from "./install-recovery.ts"
import type { InstallerCachePermissionDenied, InstallRecoveryPorts } from "./installer-repairs.ts"
import { type MoveOfferDependencies, offerMove } from "./move-offer.ts"
import { DEFAULT_UPDATE_FEED, type UpdateFeedConfig } from "./update-feed.ts"
import { makeUpdateToastNotifier, type NoticeTrigger } from "./update-toast-notifier.ts"
import { makeUpdaterAdapter } from "./updater-adapter.ts"
import { type UpdaterModeResolution, updaterModeOf } from "./updater-mode.ts"

export interface AutoUpdaterHookDependencies {
  readonly service: Omit<UpdateService, "quitAndInstall">
  readonly platform: string
  readonly arch: string
  readonly send: SendToPage
  readonly api: Pick<ApiClient, "reportClientDiagnostic">
  readonly runningVersion: string
  readonly modeResolution: UpdaterModeResolution
  readonly windowManager: MoveOfferDependencies["windowManager"]
  readonly moveToApplicationsFolder: MoveOfferDependencies["moveToApplicationsFolder"]
  readonly isForcedUpgradeActive: () => boolean
  readonly onNoticeShown: (offeredVersion: string, trigger: NoticeTrigger) => void
  readonly feedConfig?: UpdateFeedConfig | undefined
  /** macOS only. */
  readonly installRecovery?: InstallRecoveryPorts | undefined
  readonly runFork: RunFork
}

export interface InstallControls {
  readonly isRecordingActive: () => boolean
  readonly installAndRestart: () => void
}

export interface AutoUpdaterHook {
  readonly hook: Required<LifecycleHook>
  readonly mode: UpdateMode
  readonly checkOnce: (options?: CheckOptions) => UpdateCheck
  readonly isStaged: () => boolean
  readonly stagedVersion: () => string | null
  readonly activeNoticeVersion: () => string | null
  readonly markInstallRequested: () => void
  readonly isUpdatePermissionBlocked: () => boolean
  readonly retryInstall: () => boolean
  /** Returns immediately; the download and the restart follow in the background. */
  readonly managedInstall: (controls: InstallControls) => UpdateManagedInstallResponse["status"]
}

/** Self-update as one service of the app. Throws if the feed isn't https, which aborts the start. */
export const makeAutoUpdaterHook = (deps: AutoUpdaterHookDependencies): AutoUpdaterHook => {
  const { feedConfig = DEFAULT_UPDATE_FEED, installRecovery: ports, modeResolution, runFork, service } = deps
  const diagnostics = makeDiagnosticsReporter(deps)
  const mode = updaterModeOf(modeResolution)
  if (modeResolution._tag === "Managed" && modeResolution.reason === "probe-failed") {
    diagnostics.report("auto_updater", "warn", "update_writability_probe_failed", {})
  }
  const bindings = makeUpdaterAdapter({ ...deps, diagnostics, mode }, feedConfig)
  const notifier = makeUpdateToastNotifier(deps.send, deps)
  const lifecycle = makeInstallLifecycle(makeInstallRetryPolicy())

  let updater: AutoUpdater | undefined
  let recovery: InstallRecovery | undefined
  let firstCheck: Fiber.Fiber<void> | undefined
  let isManagedInstallInFlight = false
  let isPermissionBlocked = false

  const onCacheDenied = ({ code }: InstallerCachePermissionDenied) =>
    Effect.sync(() => {
      isPermissionBlocked = true
      notifier.permissionBlockedChanged()
      diagnostics.report("auto_updater", "warn", "update_installer_cache_clear_denied", { errorCode: code })
    })

  const makeRecovery = ({ restage, staged }: AutoUpdater, { installerCacheHeal }: InstallRecoveryPorts) =>
    makeInstallRecovery({
      lifecycle,
      hasStagedVersion: staged.hasAny,
      stagedInfo: staged.stagedInfo,
      clearCache: Effect.catch(installerCacheHeal.clear, onCacheDenied),
      recheckAndRestage: Effect.catch(restage, (error) =>
        Effect.as(Effect.logWarning("AutoUpdaterHook: re-stage after install failure failed", error), false),
      ),
      backoff: installRetryBackoff,
      notifyInstallFailed: notifier.installFailed,
      runFork,
    })

  const initialize = Effect.sync(() => {
    const made = makeAutoUpdater({
      bindings,
      notifier,
      diagnostics,
      mode,
      runningVersion: deps.runningVersion,
      isForcedUpgradeActive: deps.isForcedUpgradeActive,
      lifecycle: ports && lifecycle,
      pollIntervalMs: feedConfig.checkIntervalMs,
    })
    updater = made
    recovery = ports && makeRecovery(made, ports)
    service.onDownloaded(made.onDownloaded)
    service.onError(recovery?.onError ?? ((error) => runFork(Effect.logError("AutoUpdaterHook: updater error", error))))
    // In the background: a download can take minutes, and the first window waits for every service's start.
    firstCheck = runFork(
      (ports?.installerAttemptReset.reset ?? Effect.void).pipe(
        Effect.andThen(made.start),
        Effect.catch((error) => Effect.logWarning("AutoUpdaterHook: initial poll failed, will retry", error)),
      ),
    )
  })

  const shutdown = Effect.gen(function* () {
    if (firstCheck) yield* Fiber.interrupt(firstCheck)
    if (updater) yield* updater.shutdown
  })

  const markInstallRequested = () => recovery?.markInstallRequested()

  const runManagedInstall = Effect.fnUntraced(
    function* ({ installNow }: AutoUpdater, { installAndRestart, isRecordingActive }: InstallControls) {
      if (modeResolution._tag === "Managed" && modeResolution.reason === "read-only") {
        return yield* offerMove({ ...deps, isRecordingActive })
      }
      const outcome = yield* installNow
      if (outcome._tag !== "HandoffReady") return
      notifier.ready(outcome.info)
      if (isRecordingActive()) return // A call has begun during the download.
      markInstallRequested()
      installAndRestart()
    },
    Effect.ensuring(Effect.sync(() => void (isManagedInstallInFlight = false))),
  )

  return {
    hook: { initialize, shutdown },
    mode,
    checkOnce: (options) =>
      Effect.suspend(
        () =>
          updater?.checkOnce(options) ??
          Effect.fail(new UpdateError({ message: "checkOnce called before initialize" })),
      ),
    isStaged: () => updater?.staged.isStaged() ?? false,
    stagedVersion: () => (updater?.staged.isStaged() ? (updater.staged.stagedInfo()?.version ?? null) : null),
    activeNoticeVersion: () => updater?.activeNotice()?.version ?? null,
    markInstallRequested,
    isUpdatePermissionBlocked: () => isPermissionBlocked,
    retryInstall: () => recovery?.retryNow() ?? false,
    managedInstall: (controls) => {
      if (mode !== "managed-install" || !updater) return "unavailable"
      if (isManagedInstallInFlight) return "in-flight"
      if (controls.isRecordingActive()) return "recording-active"
      isManagedInstallInFlight = true
      runFork(runManagedInstall(updater, controls))
      return "started"
    },
  }
}
