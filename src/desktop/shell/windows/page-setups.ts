import { join } from "node:path"
import type { Schedule } from "../../common/timers.ts"
import type { PageSetup, WebPage } from "../../platform/web-page.ts"
import { type CrashGuardDependencies, handleChildProcessGone } from "../guards/crash-guards.ts"
import { attachRendererConsoleForwarder, PACKAGED_MESSAGE_MAX_LENGTH } from "../logging/renderer-console-forwarder.ts"
import { ORVO_PROTOCOL } from "../renderer-frames.ts"

/** A page that crashes twice within this time would go on crashing. */
const CRASH_LOOP_MS = 10_000
/** By the time Electron reports a hang, the page hasn't reacted for several seconds. */
const HANG_LIMIT_MS = 10_000

export interface PageSetupDependencies {
  /** The folder of the main program and the bridge scripts. */
  readonly scriptFolder: string
  readonly isPackaged: boolean
  readonly allowsDeveloperTools: boolean
  readonly env: Readonly<Record<string, string | undefined>>
  readonly crashGuardDeps: CrashGuardDependencies
  readonly writeToStandardOutput: (line: string) => void
  readonly routeExternalOpen: (url: string, via: "window-open" | "will-navigate") => void
  readonly scheduleTimeout: Schedule
}

/** The rules for the app's three kinds of page: their bridge, where they may navigate, and what is logged of them. */
export const makePageSetups = (deps: PageSetupDependencies) => {
  const { allowsDeveloperTools, crashGuardDeps, env, isPackaged, routeExternalOpen } = deps
  const { now, sink } = crashGuardDeps

  const setup = (bridge: string, watch: PageSetup["watch"]): PageSetup => ({
    bridgeScript: join(deps.scriptFolder, bridge),
    allowsDeveloperTools,
    watch,
  })

  const keepInsideApp = (page: WebPage) => {
    page.denyNewWindows((url) => routeExternalOpen(url, "window-open"))
    page.decideNavigation((url) => {
      const isOwn = URL.parse(url)?.protocol === `${ORVO_PROTOCOL}:`
      if (!isOwn) routeExternalOpen(url, "will-navigate")
      return isOwn
    })
  }

  const logErrors = (page: WebPage, options: { readonly enabled: boolean; readonly label?: string }) =>
    attachRendererConsoleForwarder({
      ...options,
      page,
      now,
      write: sink.write,
      levels: ["error", "info"],
      errorLevelTextOnly: true,
      maxMessageLength: PACKAGED_MESSAGE_MAX_LENGTH,
    })

  const logCrashes = (page: WebPage, label: string) =>
    page.onProcessGone((reason, exitCode) => handleChildProcessGone(crashGuardDeps, label, reason, exitCode))

  /**
   * Reloads a page whose process has ended, since it would stay blank: a window without content, or a recording without
   * its pill. A page that hangs can't be reloaded, so its process is ended first.
   */
  const recover = (page: WebPage) => {
    let reloadedAt = -Infinity
    let cancelEnd = () => {}
    page.onProcessGone((reason) => {
      cancelEnd()
      if (reason === "clean-exit" || Math.abs(now() - reloadedAt) < CRASH_LOOP_MS) return
      reloadedAt = now()
      page.reload()
    })
    page.onResponsiveChange((isResponsive) => {
      cancelEnd()
      if (!isResponsive) cancelEnd = deps.scheduleTimeout(page.endProcess, HANG_LIMIT_MS)
    })
  }

  const mainWindow = setup("main-bridge.cjs", (page) => {
    keepInsideApp(page)
    const enabled = env["ORVO_DEV_LOG_RENDERER"] === "1"
    attachRendererConsoleForwarder({ enabled, page, now, write: deps.writeToStandardOutput })
    logErrors(page, { enabled: isPackaged })
    logCrashes(page, "renderer process gone")
    recover(page)
  })

  const panel = setup("main-bridge.cjs", (page) => {
    keepInsideApp(page)
    logErrors(page, { enabled: isPackaged || env["ORVO_PANEL_CONSOLE_LOG"] === "1", label: "panel" })
    recover(page)
  })

  const overlay = setup("overlay-bridge.cjs", (page) => {
    page.denyNewWindows(() => {})
    page.decideNavigation(() => false)
    logErrors(page, { enabled: isPackaged })
    logCrashes(page, "overlay process gone")
    recover(page)
  })

  return { mainWindow, panel, overlay, allowsOverlayCapture: !isPackaged && env["ORVO_OVERLAY_ALLOW_CAPTURE"] === "1" }
}
