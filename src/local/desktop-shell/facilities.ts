import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto"
import { EventEmitter } from "node:events"
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type Electron from "electron"
import type { CallScript } from "#local/recording-sdk/call-script.ts"
import { app } from "./application.ts"
import { type Bounds, contains, desktop, desktopEvents, showDialog, showNotification } from "./desktop.ts"
import { callBehind, joinCall } from "./meeting-app.ts"
import { setting } from "./setting.ts"
import { openInSystemBrowser } from "./system-browser.ts"
import { privacy } from "./system-privacy.ts"
import { openSystemSettings, permissionBehind } from "./system-settings.ts"

export const clipboard = {
  writeText: async (text: string): Promise<void> => {
    desktop.clipboard = text
    desktopEvents.emit("copied", text)
  },
  readText: async (): Promise<string> => desktop.clipboard,
} satisfies Pick<Electron.Clipboard, "readText" | "writeText">

/** Asks the user whether to join the simulated call, like a meeting app's lobby. */
const offerToJoin = async (call: CallScript, url: string): Promise<void> => {
  const detail = `${url}\nOn the local desktop, a meeting is a simulated call.`
  if ((await showDialog({ title: "Join this meeting?", detail, buttons: ["Join", "Cancel"] })) === 0) joinCall(call)
}

export const shell = {
  openExternal: async (url: string): Promise<void> => {
    desktop.openedAddresses.push(url)
    const call = callBehind(url)
    const permission = permissionBehind(url)
    if (call) void offerToJoin(call, url)
    else if (permission) openSystemSettings(permission)
    else await openInSystemBrowser(url, (link) => app.openLink(link))
  },
  showItemInFolder: (path: string): void => void desktop.revealedFiles.push(path),
} satisfies Pick<Electron.Shell, "openExternal" | "showItemInFolder">

export const dialog = {
  showMessageBox: async (
    ...args: [Electron.MessageBoxOptions] | [unknown, Electron.MessageBoxOptions]
  ): Promise<Electron.MessageBoxReturnValue> => {
    // Electron shows it, but blocks the main process until it is answered.
    if (args.length === 1 && setting.platform === "darwin") throw new Error("This message box has no parent window.")
    const { buttons = ["OK"], detail = "", message } = args.at(-1) as Electron.MessageBoxOptions
    return { response: await showDialog({ title: message, detail, buttons }), checkboxChecked: false }
  },
  showErrorBox: (title: string, content: string): void => {
    console.error(`${title}\n${content}`)
    void showDialog({ title, detail: content, buttons: ["OK"] })
  },
} satisfies Pick<Electron.Dialog, "showErrorBox"> & { readonly showMessageBox: unknown }

/** Replaces the system's keychain. The key is stored in a file next to the encrypted data. */
const readKey = (): Buffer => {
  const path = join(setting.folders.home, "keychain")
  try {
    return readFileSync(path)
  } catch {
    const key = randomBytes(32)
    writeFileSync(path, key, { mode: 0o600 })
    return key
  }
}

export const safeStorage = {
  isEncryptionAvailable: (): boolean => true,
  encryptString: (text: string): Buffer => {
    const nonce = randomBytes(12)
    const cipher = createCipheriv("aes-256-gcm", readKey(), nonce)
    const secret = Buffer.concat([cipher.update(text, "utf8"), cipher.final()])
    return Buffer.concat([nonce, cipher.getAuthTag(), secret])
  },
  decryptString: (data: Buffer): string => {
    const decipher = createDecipheriv("aes-256-gcm", readKey(), data.subarray(0, 12))
    decipher.setAuthTag(data.subarray(12, 28))
    return Buffer.concat([decipher.update(data.subarray(28)), decipher.final()]).toString("utf8")
  },
} satisfies Pick<Electron.SafeStorage, "decryptString" | "encryptString" | "isEncryptionAvailable">

/** The callbacks of the registered global shortcuts. */
export const shortcuts = new Map<string, () => void>()

export const globalShortcut = {
  register: (accelerator: string, callback: () => void): boolean => {
    if (shortcuts.has(accelerator)) return false
    shortcuts.set(accelerator, callback)
    return true
  },
  unregister: (accelerator: string): void => void shortcuts.delete(accelerator),
  unregisterAll: (): void => shortcuts.clear(),
  isRegistered: (accelerator: string): boolean => shortcuts.has(accelerator),
} satisfies Pick<Electron.GlobalShortcut, "isRegistered" | "register" | "unregister" | "unregisterAll">

/** The updater library emits an event here before it quits the app. Electron's own updater isn't simulated. */
export const autoUpdater = new EventEmitter()

/** Emits "suspend" and "resume" at the request of the desktop's user or a test. */
export const powerMonitor = new EventEmitter()

class LocalNativeTheme
  extends EventEmitter
  implements Pick<Electron.NativeTheme, "shouldUseDarkColors" | "themeSource">
{
  #source: "system" | "light" | "dark" = "system"
  systemIsDark = true

  get shouldUseDarkColors(): boolean {
    return this.#source === "system" ? this.systemIsDark : this.#source === "dark"
  }

  get themeSource(): "system" | "light" | "dark" {
    return this.#source
  }

  set themeSource(source: "system" | "light" | "dark") {
    this.#source = source
    this.emit("updated")
  }
}

export const nativeTheme = new LocalNativeTheme()

const distanceTo = ({ height, width, x, y }: Bounds, point: Electron.Point): number =>
  Math.hypot(Math.max(x - point.x, 0, point.x - (x + width)), Math.max(y - point.y, 0, point.y - (y + height)))

type OfferedByScreen = Pick<
  Electron.Screen,
  "getAllDisplays" | "getCursorScreenPoint" | "getDisplayNearestPoint" | "getPrimaryDisplay"
>

class LocalScreen extends EventEmitter implements OfferedByScreen {
  getAllDisplays(): Array<Electron.Display> {
    return desktop.displays
  }

  getPrimaryDisplay(): Electron.Display {
    return desktop.displays[0]!
  }

  getDisplayNearestPoint(point: Electron.Point): Electron.Display {
    return (
      desktop.displays.find(({ bounds }) => contains(bounds, point)) ??
      desktop.displays.toSorted((one, other) => distanceTo(one.bounds, point) - distanceTo(other.bounds, point))[0]!
    )
  }

  getCursorScreenPoint(): Electron.Point {
    return desktop.cursor
  }
}

export const screen = new LocalScreen()

const onMacAndWindows = {
  getMediaAccessStatus: (media) => (media === "camera" ? "not-determined" : privacy.statusOf(media)),
} satisfies Pick<Electron.SystemPreferences, "getMediaAccessStatus">

/** Nothing can be captured here. On macOS, the attempt makes the system ask for the permission. */
export const desktopCapturer = {
  getSources: async (): Promise<Array<Electron.DesktopCapturerSource>> => {
    if (!privacy.askForScreen()) throw new Error("Failed to get sources.")
    return []
  },
} satisfies Pick<Electron.DesktopCapturer, "getSources">

/** What the app has stored in the defaults system of macOS. */
export const userDefaults = new Map<string, unknown>()

const onMac = {
  askForMediaAccess: async (media) => media === "microphone" && privacy.askForMicrophone(),
  isTrustedAccessibilityClient: (prompt) =>
    prompt ? privacy.askForAccessibility() : privacy.statusOf("accessibility") === "granted",
  getUserDefault: (key: string): string => (key === "AppleInterfaceStyle" && nativeTheme.systemIsDark ? "Dark" : ""),
  setUserDefault: (key: string, _type: string, value: unknown): void => void userDefaults.set(key, value),
  // Never calls back, because `nativeTheme` reports all changes of the appearance.
  subscribeNotification: () => 0,
} satisfies Pick<
  Electron.SystemPreferences,
  "askForMediaAccess" | "isTrustedAccessibilityClient" | "subscribeNotification"
> & { readonly getUserDefault: unknown; readonly setUserDefault: unknown }

/** As in Electron, methods that the platform doesn't support are missing. */
export const systemPreferences = { darwin: { ...onMacAndWindows, ...onMac }, win32: onMacAndWindows, linux: {} }[
  setting.platform
]

export class LocalNotification extends EventEmitter implements Pick<Electron.Notification, "close" | "show"> {
  readonly #content: { readonly title: string; readonly body: string }

  constructor({ body = "", title = "" }: Electron.NotificationConstructorOptions = {}) {
    super()
    this.#content = { title, body }
  }

  static isSupported(): boolean {
    return true
  }

  show(): void {
    showNotification(this.#content)
    this.emit("show", {})
  }

  close(): void {
    this.emit("close", {})
  }
}
