import * as fs from "node:fs"
import { join } from "node:path"
import type { RunFork } from "../../common/run-fork.ts"
import { setApplicationMenu } from "../../platform/application-menu.ts"
import { appName, appPaths, appVersion, isPackaged } from "../../platform/application.ts"
import { showItemInFolder, showMessageBox } from "../../platform/dialogs.ts"
import { desktopConfig } from "../desktop-config.ts"
import { makeDownloadLogsFlow } from "../menu/download-logs-flow.ts"
import { buildLogArchive } from "../menu/log-archive.ts"
import { buildDefaultMenuTemplate } from "../menu/menu-template.ts"

const archiveLogs = (proxy: string) =>
  buildLogArchive({
    logsDirectory: appPaths.logs(),
    breadcrumbDirectory: appPaths.userData(),
    downloadsDirectory: appPaths.downloads(),
    appVersion: appVersion(),
    platform: process.platform,
    arch: process.arch,
    now: new Date(),
    proxy,
    fs,
    join,
  })

/** Returns a function that sets the application menu, at the start and whenever a check for updates begins or ends. */
export const makeMenuApplier = (deps: {
  readonly allowsDeveloperTools: boolean
  readonly recordedProxy: () => string
  readonly requestUpdateCheck: () => void
  readonly runFork: RunFork
}) => {
  const downloadLogs = makeDownloadLogsFlow({
    showMessageBox,
    showItemInFolder,
    supportEmail: desktopConfig.supportEmail,
    buildArchive: () => archiveLogs(deps.recordedProxy()),
  })
  return (checkingForUpdate: boolean): void =>
    setApplicationMenu(
      buildDefaultMenuTemplate({
        appName: appName(),
        platform: process.platform,
        showDeveloperTools: deps.allowsDeveloperTools,
        onCheckForUpdates: isPackaged() ? deps.requestUpdateCheck : undefined,
        checkingForUpdate,
        onDownloadLogs: () => void deps.runFork(downloadLogs.run()),
      }),
    )
}
