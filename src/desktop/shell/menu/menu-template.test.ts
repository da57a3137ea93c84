import { expect, test } from "vitest"
import type { ApplicationMenuItem } from "../../platform/application-menu.ts"
import { buildDefaultMenuTemplate } from "./menu-template.ts"

const outline = ({ enabled, label, role, submenu }: ApplicationMenuItem): string => {
  const name = `${label ?? role ?? "-"}${enabled === false ? " (off)" : ""}`
  return Array.isArray(submenu) ? `${name}: ${submenu.map(outline).join(" ")}` : name
}

const middle = (tools: string) => [
  "fileMenu",
  "editMenu",
  `View: reload forceReload ${tools}- resetZoom zoomIn zoomOut - togglefullscreen`,
  "windowMenu",
]
const PLAIN_HELP = "help: about - Download Logs…"

test.each([
  ["darwin", false, false, ["appMenu", ...middle("toggleDevTools "), PLAIN_HELP]],
  [
    "darwin",
    true,
    false,
    ["Orvo: about - Check for Updates… - services - hide hideOthers unhide - quit", ...middle(""), PLAIN_HELP],
  ],
  ["win32", true, true, [...middle(""), "help: Check for Updates… (off) - about - Download Logs…"]],
  ["linux", false, false, [...middle("toggleDevTools "), PLAIN_HELP]],
])("the menu on %s (packaged: %s, checking: %s)", (platform, isPackaged, checkingForUpdate, expected) => {
  const template = buildDefaultMenuTemplate({
    appName: "Orvo",
    platform,
    showDeveloperTools: !isPackaged,
    onCheckForUpdates: isPackaged ? () => {} : undefined,
    checkingForUpdate,
    onDownloadLogs: () => {},
  })
  expect(template.map(outline)).toEqual(expected)
})
