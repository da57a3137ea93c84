import { mkdtempSync, rmSync } from "node:fs"
import { join } from "node:path"
import { startChromium } from "./chromium.ts"
import type { DevToolsSession } from "./devtools.ts"
import { setting } from "./setting.ts"
import { isTaken } from "./single-instance.ts"
import { type RequestingPage, routeTraffic } from "./traffic.ts"

/** The one Chromium in which every window of the desktop is a page. It starts while the main program still loads. */
const { folders, localHosts } = setting
// Two browsers would damage a shared profile; a second launch only lives until it learns that it is one.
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
  /** The browser window around the page, which places and hides it. */
  readonly windowId: number
  readonly page: DevToolsSession
}

/** The pages of the app by the frames that they hold; a page that isn't here is the system browser's. */
const pagesByFrame = new Map<string, RequestingPage>()
const contexts = new Map<string, Promise<string | undefined>>()

export const ready = (async () => {
  await routeTraffic(devTools, (frameId) => pagesByFrame.get(frameId))
  devTools.on("Target.attachedToTarget", ({ sessionId, targetInfo, waitingForDebugger }) => {
    // A window that a page opens by itself: its opener was told, and freezes unless the window runs before it closes.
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

/** The default partition lives in the profile on disk; every other one in a context of its own, in memory. */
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

/** Chromium drops a close that crosses a navigation's commit, so it is repeated until the page is unknown. */
export const closePage = (targetId: string): void =>
  void devTools.send("Target.closeTarget", { targetId }).then(
    () => setTimeout(closePage, CLOSE_RETRY_MS, targetId).unref(),
    () => {}, // The page is gone, or the whole browser.
  )

const PLAYED_SYSTEMS = {
  darwin: { system: "Macintosh; Intel Mac OS X 10_15_7", platform: "MacIntel" },
  win32: { system: "Windows NT 10.0; Win64; x64", platform: "Win32" },
  linux: { system: "X11; Linux x86_64", platform: "Linux x86_64" },
}

/** What the app's pages read in `navigator`. */
export const playedUserAgent = async (): Promise<{ readonly userAgent: string; readonly platform: string }> => {
  const { platform, system } = PLAYED_SYSTEMS[setting.platform]
  const { userAgent } = await devTools.send("Browser.getVersion")
  return { userAgent: userAgent.replace(/\(.*?\)/, `(${system})`), platform }
}

export const claimFrame = (frameId: string, page: RequestingPage): void => void pagesByFrame.set(frameId, page)

export const releaseFrames = (page: RequestingPage): void => {
  for (const [frameId, owner] of pagesByFrame) if (owner === page) pagesByFrame.delete(frameId)
}

/** Closing in order lets the browser write what pages have stored; one that doesn't answer is ended. */
export const stopBrowser = async (): Promise<void> => {
  const closed = devTools.send("Browser.close").then(() => devTools.closed)
  await Promise.race([closed.catch(() => {}), new Promise((resolve) => setTimeout(resolve, 2000).unref())])
  chromium.stop()
  if (profile !== folders.browserProfile) rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
}
