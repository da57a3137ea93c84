import type { ApplicationMenuItem } from "../../platform/application-menu.ts"

export interface MenuTemplateDependencies {
  readonly appName: string
  readonly showDeveloperTools: boolean
  readonly platform: string
  /** Only set in packaged builds. */
  readonly onCheckForUpdates?: (() => void) | undefined
  readonly checkingForUpdate: boolean
  readonly onDownloadLogs?: () => void
}

const SEPARATOR: ApplicationMenuItem = { type: "separator" }
const ABOUT: ApplicationMenuItem = { role: "about" }

/** Electron's standard menu can't be extended, so it is spelled out if it needs an item for the update check. */
const macApplicationMenu = (appName: string, checkItem: ApplicationMenuItem | undefined): ApplicationMenuItem =>
  checkItem
    ? {
        label: appName,
        submenu: [
          ABOUT,
          SEPARATOR,
          checkItem,
          SEPARATOR,
          { role: "services" },
          SEPARATOR,
          { role: "hide" },
          { role: "hideOthers" },
          { role: "unhide" },
          SEPARATOR,
          { role: "quit" },
        ],
      }
    : { role: "appMenu" }

const viewMenu = (showDeveloperTools: boolean): ApplicationMenuItem => ({
  label: "View",
  submenu: [
    { role: "reload" },
    { role: "forceReload" },
    ...(showDeveloperTools ? [{ role: "toggleDevTools" } as const] : []),
    SEPARATOR,
    { role: "resetZoom" },
    { role: "zoomIn" },
    { role: "zoomOut" },
    SEPARATOR,
    { role: "togglefullscreen" },
  ],
})

const helpMenu = (
  checkItem: ApplicationMenuItem | undefined,
  onDownloadLogs: (() => void) | undefined,
): ApplicationMenuItem => ({
  role: "help",
  submenu: [
    ...(checkItem ? [checkItem, SEPARATOR] : []),
    ABOUT,
    ...(onDownloadLogs ? [SEPARATOR, { label: "Download Logs…", click: () => onDownloadLogs() }] : []),
  ],
})

export const buildDefaultMenuTemplate = (deps: MenuTemplateDependencies): Array<ApplicationMenuItem> => {
  const { onCheckForUpdates } = deps
  const isMac = deps.platform === "darwin"
  const checkItem = onCheckForUpdates && {
    label: "Check for Updates…",
    enabled: !deps.checkingForUpdate,
    click: () => onCheckForUpdates(),
  }
  return [
    ...(isMac ? [macApplicationMenu(deps.appName, checkItem)] : []),
    { role: "fileMenu" },
    { role: "editMenu" },
    viewMenu(deps.showDeveloperTools),
    { role: "windowMenu" },
    helpMenu(isMac ? undefined : checkItem, deps.onDownloadLogs),
  ]
}
