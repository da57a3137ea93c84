import { EventEmitter } from "node:events"
import { release } from "node:os"
import type Electron from "electron"
import { appPackage } from "./app-package.ts"
import { devTools, ready, stopBrowser } from "./browser.ts"
import { commandLine } from "./command-line.ts"
import { desktop, desktopEvents, focusWindow, raiseWindow } from "./desktop.ts"
import { RELAUNCH_EXIT_CODE } from "./relaunch-exit-code.ts"
import { setting } from "./setting.ts"
import { requestLock } from "./single-instance.ts"
import { preventable } from "./web-contents.ts"
import { LocalBrowserWindow, setAppHidden, windowEvents } from "./windows.ts"

type Offered = Pick<
  Electron.App,
  | "exit"
  | "focus"
  | "getGPUFeatureStatus"
  | "getLoginItemSettings"
  | "getName"
  | "getPath"
  | "getVersion"
  | "isPackaged"
  | "isReady"
  | "name"
  | "quit"
  | "relaunch"
  | "requestSingleInstanceLock"
  | "setAppUserModelId"
  | "setAsDefaultProtocolClient"
  | "setLoginItemSettings"
  | "whenReady"
>

class LocalApp extends EventEmitter implements Offered {
  readonly isPackaged = setting.isPackaged
  name = appPackage.productName ?? appPackage.name
  #isReady = false
  #quitting = false
  #startsAgain = false
  #loginItem: Partial<Electron.LoginItemSettings> = { openAtLogin: false }
  /** Simulates a company policy under which changes to the login item are silently ignored. */
  isLoginItemLocked = false
  readonly linkSchemes = new Set<string>()

  constructor() {
    super()
    ready
      .then(() => {
        if (desktop.isEnding) return
        this.#isReady = true
        this.emit("ready", {}, {})
      })
      .catch((error: unknown) => {
        if (desktop.isEnding) return
        console.error("The local desktop could not start:", error)
        process.exit(1)
      })
    windowEvents.on("created", (window) => this.emit("browser-window-created", {}, window))
    windowEvents.on("focus", (window) => this.emit("browser-window-focus", {}, window))
    windowEvents.on("blur", (window) => this.emit("browser-window-blur", {}, window))
    windowEvents.on("all-closed", () => {
      if (!this.#quitting && !this.emit("window-all-closed")) this.quit()
    })
    desktopEvents.on("restart-app", () => {
      this.relaunch()
      this.quit()
    })
    // The app reads its permissions again when a window gets the focus, as when a user returns to their computer.
    desktopEvents.on("user-switched", () =>
      this.emit("browser-window-focus", {}, LocalBrowserWindow.getAllWindows()[0]),
    )
    let isToldToEnd = false
    // "disconnect": the launcher has exited or was killed. If the app kept running, it would hold its port and lock.
    for (const request of ["SIGINT", "SIGTERM", "disconnect"]) {
      process.on(request, () => {
        isToldToEnd = true
        this.quit()
      })
    }
    void devTools.closed.then(() => {
      if (desktop.isEnding || isToldToEnd || !this.#isReady) return // Expected: Ctrl+C ends the browser too.
      console.error("Chromium, which renders the local desktop, has exited unexpectedly.")
      process.exit(1)
    })
  }

  readonly commandLine = commandLine

  isReady(): boolean {
    return this.#isReady
  }

  whenReady(): Promise<void> {
    return this.#isReady ? Promise.resolve() : new Promise((resolve) => this.once("ready", () => resolve()))
  }

  requestSingleInstanceLock(): boolean {
    return requestLock((argv) => this.emit("second-instance", {}, argv, process.cwd(), null))
  }

  quit(): void {
    if (this.#quitting) return
    const before = preventable({})
    this.emit("before-quit", before)
    if (before.defaultPrevented) return
    this.#quitting = true
    for (const window of LocalBrowserWindow.getAllWindows()) window.close()
    const last = preventable({})
    if (LocalBrowserWindow.getAllWindows().length === 0) this.emit("will-quit", last)
    else last.preventDefault() // A window has prevented its closing.
    if (last.defaultPrevented) this.#quitting = false
    else this.exit(0)
  }

  exit(code = 0): void {
    this.#quitting = true
    desktop.isEnding = true
    for (const window of LocalBrowserWindow.getAllWindows()) window.destroy()
    this.emit("quit", {}, code)
    void stopBrowser().finally(() => process.exit(this.#startsAgain ? RELAUNCH_EXIT_CODE : code))
  }

  /** The computer shuts down or logs its user off. On macOS this quits the app; on Windows only its windows are told. */
  endSession(): void {
    if (setting.platform !== "win32") return this.quit()
    const event = preventable({ reasons: ["shutdown"] })
    for (const window of LocalBrowserWindow.getAllWindows()) window.emit("query-session-end", event)
    if (event.defaultPrevented) return // Windows waits until the app has quit.
    for (const window of LocalBrowserWindow.getAllWindows()) window.emit("session-end", event)
    desktop.isEnding = true
    void stopBrowser().finally(() => process.exit(0))
  }

  /** Makes the launcher start the app again once it has exited. */
  relaunch(): void {
    this.#startsAgain = true
  }

  focus(): void {
    if (setting.platform === "win32") {
      // As in Electron on Windows, which focuses the topmost window even if it isn't focusable.
      const topmost = desktop.windows.findLast((other) => other instanceof LocalBrowserWindow)
      return focusWindow(topmost?.focusable ? topmost : null)
    }
    if (LocalBrowserWindow.getFocusedWindow()) return // The app is active already.
    if (setting.platform === "darwin") this.activate()
    const window = desktop.windows.findLast(
      (other) => other instanceof LocalBrowserWindow && other.visible && other.focusable,
    )
    if (window) {
      raiseWindow(window)
      focusWindow(window)
    }
  }

  /** The user or the app itself has switched to the app, which then shows its windows again. */
  activate(): void {
    setAppHidden(false)
    this.emit("did-become-active", {})
  }

  /** Called when a link with one of the app's own schemes is opened on this machine. */
  openLink(url: string): void {
    if (!this.linkSchemes.has(url.slice(0, url.indexOf(":")))) return
    if (setting.platform === "darwin") {
      this.focus() // On macOS, the system activates the app.
      this.emit("open-url", preventable({}), url)
    } else this.emit("second-instance", {}, [process.execPath, url], process.cwd(), null)
  }

  setAsDefaultProtocolClient(scheme: string): boolean {
    this.linkSchemes.add(scheme)
    return true
  }

  setAppUserModelId(): void {} // The simulated taskbar has no pinned icons.

  getPath(name: Parameters<Electron.App["getPath"]>[0]): string {
    const { downloads, home, logs, temp, userData } = setting.folders
    const paths: Partial<Record<typeof name, string>> = { downloads, home, logs, temp, userData, exe: process.execPath }
    const path = paths[name]
    if (path === undefined) throw new Error(`Failed to get '${name}' path`)
    return path
  }

  getName(): string {
    return this.name
  }

  getGPUFeatureStatus(): Electron.GPUFeatureStatus {
    return { gpu_compositing: "enabled" } as Electron.GPUFeatureStatus
  }

  getVersion(): string {
    return appPackage.version
  }

  setLoginItemSettings({ openAtLogin = false }: Electron.Settings): void {
    if (!this.isLoginItemLocked) this.#loginItem = { openAtLogin }
  }

  /** Called when the user switches the item off in the Task Manager of Windows, where it stays registered. */
  disableLoginItem(): void {
    this.#loginItem.launchItems = [{ enabled: false } as Electron.LaunchItems]
  }

  getLoginItemSettings(): Electron.LoginItemSettings {
    return this.#loginItem as Electron.LoginItemSettings
  }
}

export const app = new LocalApp()

const onMac = { isHidden: () => desktop.isAppHidden } satisfies Pick<Electron.App, "isHidden">

// As in Electron, methods that the platform doesn't support are missing.
if (setting.platform === "darwin") Object.assign(app, onMac)

Object.assign(process, {
  resourcesPath: setting.folders.resources,
  getSystemVersion: () => (setting.platform === "darwin" ? "15.5" : release()),
})
