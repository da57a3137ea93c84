import { mkdtempSync, rmSync } from "node:fs"
import { join } from "node:path"
import { startChromium } from "./chromium.ts"
import type { DevToolsSession } from "./devtools.ts"
import { setting } from "./setting.ts"
import { isTaken } from "./single-instance.ts"
import { type RequestingPage, routeTraffic } from "./traffic.ts"

/** All windows of the desktop are pages in one Chromium, which starts while the main program is still loading. */
const { folders, localHosts } = setting
// A second launch, which exits as soon as it has found the first, must not open the same browser profile.
const profile = isTaken() ? mkdtempSync(join(folders.temp, "browser-")) : folders.browserProfile
const chromium = startChromium({
  executable: setting.chromium,
  profile,
  debuggingPort: setting.withTestDriver,
  localHosts: localHosts
    ? { pattern: `*${localHosts.suffix}`, target: localHosts.tlsAddress, certificate: localHosts.certificate }
    : undefined,
})
export const { devTools, debuggingAddress } = chromium

export interface BrowserPage {
  readonly targetId: string
  /** The browser window that contains the page. Moving or minimizing it affects the page. */
  readonly windowId: number
  readonly page: DevToolsSession
}

/** The app's pages by the ids of their frames. Frames that aren't in this map belong to the system browser. */
const pagesByFrame = new Map<string, RequestingPage>()
const contexts = new Map<string, Promise<string | undefined>>()

export const ready = (async () => {
  await routeTraffic(devTools, (frameId) => pagesByFrame.get(frameId))
  devTools.on("Target.attachedToTarget", ({ sessionId, targetInfo, waitingForDebugger }) => {
    // A window opened by a page is closed again, because the app handles `window.open` itself. It must run first, or
    // its opener would freeze.
    const isPopup = targetInfo.openerId !== undefined && pagesByFrame.has(targetInfo.openerId)
    if (waitingForDebugger)
      devTools
        .session(sessionId)
        .send("Runtime.runIfWaitingForDebugger")
        .catch(() => {})
    if (isPopup) closePage(targetInfo.targetId)
  })
  await devTools.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
})()

/** The default partition is stored in the browser profile. Every other partition has its own context in memory. */
const contextOf = (partition: string): Promise<string | undefined> => {
  if (partition === "") return Promise.resolve(undefined)
  const known = contexts.get(partition)
  if (known) return known
  const made = devTools.send("Target.createBrowserContext").then(({ browserContextId }) => browserContextId)
  contexts.set(partition, made)
  return made
}

export const openPage = async (partition: string): Promise<BrowserPage> => {
  await ready
  const browserContextId = await contextOf(partition)
  const { targetId } = await devTools.send("Target.createTarget", {
    url: "about:blank",
    newWindow: true,
    width: 1600,
    height: 1000,
    ...(browserContextId && { browserContextId }),
  })
  const { sessionId } = await devTools.send("Target.attachToTarget", { targetId, flatten: true })
  const { windowId } = await devTools.send("Browser.getWindowForTarget", { targetId })
  return { targetId, windowId, page: devTools.session(sessionId) }
}

const CLOSE_RETRY_MS = 500

/** Chromium ignores this command while a navigation commits, so it is repeated until the page no longer exists. */
export const closePage = (targetId: string): void =>
  void devTools.send("Target.closeTarget", { targetId }).then(
    () => setTimeout(closePage, CLOSE_RETRY_MS, targetId).unref(),
    () => {}, // The page or the whole browser is closed.
  )

const SIMULATED_SYSTEMS = {
  darwin: { system: "Macintosh; Intel Mac OS X 10_15_7", platform: "MacIntel" },
  win32: { system: "Windows NT 10.0; Win64; x64", platform: "Win32" },
  linux: { system: "X11; Linux x86_64", platform: "Linux x86_64" },
}

/** The values of `navigator` in the app's pages, which match the simulated system. */
export const simulatedUserAgent = async (): Promise<{ readonly userAgent: string; readonly platform: string }> => {
  const { platform, system } = SIMULATED_SYSTEMS[setting.platform]
  const { userAgent } = await devTools.send("Browser.getVersion")
  return { userAgent: userAgent.replace(/\(.*?\)/, `(${system})`), platform }
}

export const claimFrame = (frameId: string, page: RequestingPage): void => void pagesByFrame.set(frameId, page)

export const releaseFrames = (page: RequestingPage): void => {
  for (const [frameId, owner] of pagesByFrame) if (owner === page) pagesByFrame.delete(frameId)
}

/** Closes the browser cleanly, so that it writes the pages' storage to disk. Kills it if it doesn't respond. */
export const stopBrowser = async (): Promise<void> => {
  const closed = devTools.send("Browser.close").then(() => devTools.closed)
  await Promise.race([closed.catch(() => {}), new Promise((resolve) => setTimeout(resolve, 2000).unref())])
  chromium.stop()
  if (profile !== folders.browserProfile) rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
}
