import { Effect } from "effect"
import { runMainFork as runFork } from "../boot/main-runtime.ts"
import { scheduleTimeout } from "../common/timers.ts"
import { application } from "../platform/application.ts"
import { showErrorBox } from "../platform/dialogs.ts"
import { makeOverlayWindowFactory } from "../platform/overlay-window.ts"
import { respondWithFile, webViewSessions as sessions } from "../platform/web-view-session.ts"
import { DEFAULT_API_BASE_URL, desktopConfig } from "../shell/desktop-config.ts"
import { resolvePageFolders } from "../shell/web-views/app-files.ts"
import { makeNetworkRecovery } from "../shell/web-views/network-recovery.ts"
import { registerReadyHardening } from "../shell/web-views/web-view-hardening.ts"
import { makePageSetups } from "../shell/windows/page-setups.ts"

/** What a test's main program sets up before it opens a window: the app's pages, with the real security rules. */
const scriptFolder = import.meta.dirname
const now = Date.now
export const noted: Array<string> = []

export const pages = makePageSetups({
  scriptFolder,
  isPackaged: false,
  allowsDeveloperTools: false,
  env: { ORVO_PANEL_CONSOLE_LOG: "1" },
  crashGuardDeps: { sink: { write: (line) => noted.push(line) }, now, rethrow: () => {} },
  writeToStandardOutput: () => {},
  routeExternalOpen: (url, via) => noted.push(`${via} ${url}`),
  scheduleTimeout,
  isMainWindowShown: () => true,
  onMainWindowShownChange: () => () => {},
  showMessageBox: () => {},
})

registerReadyHardening({
  app: application,
  sessions,
  network: makeNetworkRecovery({ sessions, grantsSettled: Effect.void, monotonicNow: now, runFork }),
  config: {
    ...desktopConfig,
    auth0DomainCoercionReason: null,
    fallbackOrigin: DEFAULT_API_BASE_URL,
    isPackagedBuild: false,
  },
  ...resolvePageFolders(scriptFolder),
  developmentCertificate: undefined,
  respondWithFile,
  showErrorBox,
  now,
  runFork,
})

export const overlays = makeOverlayWindowFactory({
  page: pages.overlay,
  panelPage: pages.panel,
  allowsCapture: false,
  isQuitting: () => false,
  now,
  runFork,
})
