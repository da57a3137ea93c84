import { Data, Effect, Semaphore } from "effect"
import { UpdateError } from "#contract/shell/desktop-errors.ts"
import type { UpdateInfo, UpdateMode } from "#contract/shell/update.ts"
import type { DiagnosticsReporter } from "./diagnostics-reporter.ts"
import type { InstallLifecycle } from "./install-lifecycle.ts"
import { makePollDaemon } from "./poll-daemon.ts"
import { makeStagedReleases, type StagedReleases } from "./staged-releases.ts"
import type { UpdateNotifier } from "./update-toast-notifier.ts"
import type { UpdaterBindings } from "./updater-adapter.ts"

export const DEFAULT_POLL_INTERVAL_MS = 3_600_000
export const DEFAULT_CHECK_TIMEOUT_MS = 60_000
/** Includes the wait for a sequence that is already running. */
export const DEFAULT_SEQUENCE_TIMEOUT_MS = 600_000

export type ManagedInstallOutcome = Data.TaggedEnum<{
  NoUpdate: {}
  CheckFailed: {}
  DownloadFailed: {}
  StagedIneligible: {}
  StagingRefused: {}
  HandoffReady: { readonly info: UpdateInfo }
}>
const Outcome = Data.taggedEnum<ManagedInstallOutcome>()

export interface AutoUpdaterDependencies {
  readonly bindings: UpdaterBindings
  readonly notifier: UpdateNotifier
  readonly diagnostics: DiagnosticsReporter
  readonly runningVersion: string
  readonly mode: UpdateMode
  readonly isForcedUpgradeActive?: () => boolean
  readonly lifecycle?: InstallLifecycle | undefined
  readonly pollIntervalMs?: number
}

export interface CheckOptions {
  /** The user asked for the check, and is notified of every step. */
  readonly manual?: boolean
}

/** Returns the release that was found, if any. */
export type UpdateCheck = Effect.Effect<UpdateInfo | undefined, UpdateError>

export interface AutoUpdater {
  readonly staged: StagedReleases
  readonly activeNotice: () => UpdateInfo | undefined
  /** Must be called for every download that the update service completes. */
  readonly onDownloaded: (version: string) => void
  /** With `solicitedDownload`, a release is downloaded in managed mode too. */
  readonly checkOnce: (options?: CheckOptions, context?: { readonly solicitedDownload: boolean }) => UpdateCheck
  /** Downloads the staged release again. Returns whether the feed still has an update. */
  readonly restage: Effect.Effect<boolean, UpdateError>
  readonly installNow: Effect.Effect<ManagedInstallOutcome>
  readonly start: Effect.Effect<void, UpdateError>
  readonly shutdown: Effect.Effect<void>
}

/** Finds releases and downloads them, or only offers them if installing needs the user. Runs one sequence at a time. */
export const makeAutoUpdater = (deps: AutoUpdaterDependencies): AutoUpdater => {
  const { bindings, diagnostics, mode, notifier, runningVersion } = deps
  const staged = makeStagedReleases(runningVersion, deps.lifecycle)
  const mutex = Semaphore.makeUnsafe(1)
  const noticedVersions = new Set<string>()
  let activeNotice: UpdateInfo | undefined
  /** A release whose sequence has timed out. The update service goes on downloading it. */
  let lateDownload: UpdateInfo | undefined

  const bounded = <A>(
    task: Effect.Effect<A, UpdateError>,
    name: string,
    ms: number,
    found?: () => UpdateInfo | undefined,
  ) =>
    Effect.timeoutOrElse(task, {
      duration: ms,
      orElse: Effect.fnUntraced(function* () {
        const message = `AutoUpdater: ${name} timed out after ${ms}ms`
        const info = found?.()
        yield* Effect.logError(message)
        diagnostics.report("auto_updater", "error", "update_check_timeout", info ? { version: info.version } : {})
        return yield* new UpdateError({ message })
      }),
    })

  /** Checks the feed and passes the result to `proceed`, one sequence at a time and within both time limits. */
  const sequence = <A>(
    names: { readonly check: string; readonly whole: string },
    proceed: (info: UpdateInfo | undefined) => Effect.Effect<A, UpdateError>,
    onTurn?: () => void,
  ) =>
    Effect.suspend(() => {
      let found: UpdateInfo | undefined
      const steps = Effect.gen(function* () {
        onTurn?.()
        found = yield* bounded(bindings.checkForUpdate, names.check, DEFAULT_CHECK_TIMEOUT_MS)
        return yield* proceed(found)
      })
      return bounded(mutex.withPermit(steps), names.whole, DEFAULT_SEQUENCE_TIMEOUT_MS, () => found)
    })

  const offer = (info: UpdateInfo, manual: boolean) => {
    // The "Update required" screen covers the app and would hide the notice.
    if (deps.isForcedUpgradeActive?.()) return notifier.checkSettled()
    if (!manual && noticedVersions.has(info.version)) return
    noticedVersions.add(info.version)
    activeNotice = info
    notifier.available(info, manual ? "manual" : "background")
  }

  const stage = Effect.fnUntraced(function* (info: UpdateInfo) {
    lateDownload = undefined
    yield* Effect.onInterrupt(bindings.downloadUpdate(info), () => Effect.sync(() => void (lateDownload = info)))
    if (staged.record(info.version, info)) return true
    const versions = { stagedVersion: info.version, runningVersion }
    yield* Effect.annotateLogs(Effect.logWarning("AutoUpdater: discarding staged update"), versions)
    return false
  })

  const checkOnce: AutoUpdater["checkOnce"] = ({ manual = false } = {}, context) =>
    sequence(
      { check: "update check", whole: "check-then-download sequence" },
      Effect.fnUntraced(function* (info) {
        if (!info) return undefined
        if (staged.has(info.version)) {
          if (manual) notifier.ready(info)
        } else if (mode === "managed-install" && !context?.solicitedDownload) {
          offer(info, manual)
        } else {
          if (manual) notifier.downloading()
          if (!(yield* stage(info))) return undefined
          notifier.ready(info)
        }
        return info
      }),
    ).pipe(Effect.tapError((error) => Effect.logWarning("AutoUpdater: check failed", error)))

  const nothingToInstall = (outcome: ManagedInstallOutcome) => {
    activeNotice = undefined
    notifier.upToDate()
    return outcome
  }

  const failedWith = (outcome: ManagedInstallOutcome) =>
    Effect.sync(() => {
      notifier.checkFailed()
      return outcome
    })

  const prepareHandoff = (info: UpdateInfo | undefined): Effect.Effect<ManagedInstallOutcome> => {
    if (!info) return Effect.sync(() => nothingToInstall(Outcome.NoUpdate()))
    if (staged.has(info.version)) {
      if (!staged.isGivenUpOn(info.version)) return Effect.succeed(Outcome.HandoffReady({ info }))
      return Effect.as(
        Effect.sync(() => notifier.installFailed(info)),
        Outcome.StagedIneligible(),
      )
    }
    return stage(info).pipe(
      Effect.map((isStaged) => {
        if (!isStaged) return nothingToInstall(Outcome.StagingRefused())
        activeNotice = undefined
        return Outcome.HandoffReady({ info })
      }),
      Effect.catch(() => failedWith(Outcome.DownloadFailed())),
    )
  }

  const poll = makePollDaemon({ tick: checkOnce(), intervalMs: deps.pollIntervalMs ?? DEFAULT_POLL_INTERVAL_MS })

  return {
    staged,
    activeNotice: () => activeNotice,
    onDownloaded: (version) => {
      const late = lateDownload?.version === version ? lateDownload : undefined
      if (staged.record(version, late) && late) notifier.ready(late)
    },
    checkOnce,
    restage: Effect.acquireUseRelease(
      Effect.sync(staged.withdrawStaged),
      () => Effect.map(checkOnce({}, { solicitedDownload: true }), (info) => info !== undefined),
      (restore) => Effect.sync(restore),
    ),
    installNow: sequence(
      { check: "managed install check", whole: "managed install sequence" },
      prepareHandoff,
      notifier.downloading,
    ).pipe(Effect.catch(() => failedWith(Outcome.CheckFailed()))), // Logged where it failed.
    start: poll.start,
    shutdown: Effect.map(poll.stop, () => {
      staged.clear()
      noticedVersions.clear()
      activeNotice = undefined
      lateDownload = undefined
    }),
  }
}
