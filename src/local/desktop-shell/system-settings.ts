import { desktop, desktopChanged, type DesktopWindow, focusWindow, raiseWindow, removeWindow } from "./desktop.ts"
import type { Permission, Platform } from "./privacy.ts"
import { setting } from "./setting.ts"

const MAC_PANE = "x-apple.systempreferences:com.apple.preference.security?Privacy_"

/** The links to privacy settings that each system supports. */
const SETTINGS_LINKS: Readonly<Record<Platform, Readonly<Record<string, Permission>>>> = {
  darwin: {
    [`${MAC_PANE}Microphone`]: "microphone",
    [`${MAC_PANE}ScreenCapture`]: "screen",
    [`${MAC_PANE}Accessibility`]: "accessibility",
  },
  win32: { "ms-settings:privacy-microphone": "microphone" },
  linux: {},
}

export const permissionBehind = (url: string): Permission | undefined => SETTINGS_LINKS[setting.platform][url]

let shownPermission: Permission | null = null

/** The window of the system's privacy settings. It contains no web page: the page that shows the desktop draws it. */
const window: DesktopWindow & { bounds: DesktopWindow["bounds"] } = {
  id: -2,
  title: setting.platform === "darwin" ? "System Settings" : "Settings",
  address: undefined,
  framed: true,
  visible: true,
  alwaysOnTop: false,
  focusable: true,
  clickThrough: false,
  bounds: { x: 980, y: 150, width: 520, height: setting.platform === "darwin" ? 348 : 220 },
  surfaces: [],
  moveTo: (x, y) => {
    window.bounds = { ...window.bounds, x, y }
    desktopChanged()
  },
  requestClose: () => removeWindow(window),
  onFocusChange: () => {},
}

/** Opens the settings. This takes the focus from the app, which checks its permissions when it gets the focus back. */
export const openSystemSettings = (permission: Permission | null = null): void => {
  shownPermission = permission
  raiseWindow(window)
  focusWindow(window)
}

export const describeSystemSettings = () =>
  desktop.windows.includes(window) ? { window: window.id, permission: shownPermission } : null
