import { Effect } from "effect"
import { UpdateError } from "#contract/shell/desktop-errors.ts"
import type { UpdateInfo, UpdateMode } from "#contract/shell/update.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { UpdateService } from "../../platform/update-service.ts"
import type { DiagnosticsReporter } from "./diagnostics-reporter.ts"
import { resolveFeedUrl, type UpdateFeedConfig } from "./update-feed.ts"
import { isBelowFloor, isUnparseableVersion } from "./versions.ts"

export interface UpdaterBindings {
  readonly checkForUpdate: Effect.Effect<UpdateInfo | undefined, UpdateError>
  readonly downloadUpdate: (info: UpdateInfo) => Effect.Effect<void, UpdateError>
}

export interface UpdaterAdapterDependencies {
  readonly service: Pick<UpdateService, "checkForUpdates" | "configure" | "downloadUpdate">
  readonly platform: string
  readonly arch: string
  readonly diagnostics: DiagnosticsReporter
  readonly mode: UpdateMode
  readonly runFork: RunFork
}

const FLOOR_REFUSALS = {
  unparseable: {
    reason: "unparseable version",
    offerLine: "UpdaterAdapter: rejecting update with unparseable version",
    offerCode: "update_rejected_unparseable_version",
    downloadCode: "update_download_recheck_unparseable_version",
  },
  below: {
    reason: "version below floor",
    offerLine: "UpdaterAdapter: rejecting update below version floor",
    offerCode: "update_rejected_below_floor",
    downloadCode: "update_download_recheck_below_floor",
  },
} as const

const floorRefusal = (version: string, floor: string | undefined) => {
  if (floor === undefined || !isBelowFloor(version, floor)) return undefined
  return { ...FLOOR_REFUSALS[isUnparseableVersion(version) ? "unparseable" : "below"], context: { version, floor } }
}

const callService = <A>(call: () => Promise<A>, logLine: string, message: string) =>
  Effect.catch(Effect.tryPromise({ try: call, catch: String }), (error) =>
    Effect.logError(logLine).pipe(Effect.annotateLogs({ error }), Effect.andThen(new UpdateError({ message }))),
  )

/** Configures the update service, and rejects releases below the minimum version. Throws if the feed isn't https. */
export const makeUpdaterAdapter = (deps: UpdaterAdapterDependencies, feed: UpdateFeedConfig): UpdaterBindings => {
  const { diagnostics, service } = deps
  const floor = feed.minimumVersion
  const feedUrl = resolveFeedUrl(feed, deps.platform, deps.arch)
  if (!feedUrl.startsWith("https://")) {
    throw new UpdateError({ message: `Update feed URL must use HTTPS. Got: ${feedUrl.slice(0, 60)}` })
  }
  if (floor !== undefined && isUnparseableVersion(floor)) {
    const warning = Effect.logWarning("UpdaterAdapter: configured version floor is unparseable, floor disabled")
    deps.runFork(Effect.annotateLogs(warning, { floor }))
    diagnostics.report("auto_updater", "warn", "update_floor_unparseable", { floor })
  }
  service.configure({ feedUrl, channel: feed.channel, installOnQuit: deps.mode === "auto-stage" })

  return {
    checkForUpdate: Effect.gen(function* () {
      const info = yield* callService(service.checkForUpdates, "UpdaterAdapter: check failed", "checkForUpdates failed")
      const refusal = info && floorRefusal(info.version, floor)
      if (!refusal) return info
      yield* Effect.annotateLogs(Effect.logWarning(refusal.offerLine), refusal.context)
      diagnostics.report("auto_updater", "warn", refusal.offerCode, refusal.context)
      return undefined
    }),

    downloadUpdate: Effect.fnUntraced(function* ({ version }) {
      const refusal = floorRefusal(version, floor)
      if (refusal) {
        const message = `download rejected: ${refusal.reason}`
        yield* Effect.annotateLogs(Effect.logError(`UpdaterAdapter: ${message}`), refusal.context)
        diagnostics.report("auto_updater", "error", refusal.downloadCode, refusal.context)
        return yield* new UpdateError({ message })
      }
      const download = callService(service.downloadUpdate, "UpdaterAdapter: download failed", "downloadUpdate failed")
      return yield* Effect.annotateLogs(download, { version })
    }),
  }
}
