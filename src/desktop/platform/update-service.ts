import { Effect } from "effect"
import type { AppUpdater, Logger, UpdateCheckResult } from "electron-updater"
import type { UpdateInfo } from "#contract/shell/update.ts"
import type { RunFork } from "../common/run-fork.ts"

/** Reads the feed, downloads a release, and installs it when the app has ended. */
export interface UpdateService {
  /** Automatic downloads and downgrades are always off. */
  readonly configure: (settings: {
    readonly feedUrl: string
    readonly channel: string
    readonly installOnQuit: boolean
  }) => void
  readonly checkForUpdates: () => Promise<UpdateInfo | undefined>
  /**
   * Downloads the release that the last check found. Fails, and keeps nothing, if its digest differs from the feed's.
   */
  readonly downloadUpdate: () => Promise<void>
  /** Installs without a dialog and restarts the app. If that fails, the app keeps running. */
  readonly quitAndInstall: (onFailure: (error: unknown) => void) => void
  readonly onDownloaded: (listener: (version: string) => void) => void
  /** Called for errors of checks, downloads and installations alike. */
  readonly onError: (listener: (error: unknown) => void) => void
}

const toUpdateInfo = (result: UpdateCheckResult | null): UpdateInfo | undefined => {
  if (!result?.isUpdateAvailable) return undefined
  const { path = "", releaseNotes, version } = result.updateInfo
  return { version, releaseNotes: typeof releaseNotes === "string" ? releaseNotes : "", downloadUrl: path }
}

/**
 * By default, the library logs to the console, which nobody sees in an installed app. The debug level is enough,
 * because its errors are also emitted as events.
 */
const debugLogger = (runFork: RunFork): Logger => {
  const log = (message: unknown) => void runFork(Effect.logDebug("[update service]", message))
  return { info: log, warn: log, error: log }
}

const toUpdateService = (updater: AppUpdater): UpdateService => ({
  configure: ({ channel, feedUrl, installOnQuit }) => {
    updater.autoDownload = false
    updater.autoInstallOnAppQuit = installOnQuit
    updater.channel = channel
    updater.allowDowngrade = false // Set after the channel, because setting that allows downgrades.
    updater.setFeedURL({ provider: "generic", url: feedUrl, channel })
  },
  checkForUpdates: async () => toUpdateInfo(await updater.checkForUpdates()),
  downloadUpdate: async () => void (await updater.downloadUpdate()),
  quitAndInstall: (onFailure) => {
    updater.once("error", onFailure)
    updater.quitAndInstall(true, true)
  },
  onDownloaded: (listener) => void updater.on("update-downloaded", ({ version }) => listener(version)),
  onError: (listener) => void updater.on("error", (error) => listener(error)),
})

/** The library is large and only packaged builds use it, so it is loaded on demand. */
export const loadUpdateService = async (runFork: RunFork): Promise<UpdateService> => {
  const { autoUpdater } = (await import("electron-updater")).default
  autoUpdater.logger = debugLogger(runFork)
  return toUpdateService(autoUpdater)
}
