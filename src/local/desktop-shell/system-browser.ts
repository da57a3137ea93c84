import { BROWSER_SCHEMES, isAppAddress } from "./addresses.ts"
import { type BrowserPage, closePage, devTools, openPage } from "./browser.ts"
import type { DevToolsSession } from "./devtools.ts"
import {
  ADDRESS_BAR_HEIGHT,
  desktopChanged,
  type DesktopWindow,
  focusWindow,
  raiseWindow,
  removeWindow,
  TITLE_BAR_HEIGHT,
} from "./desktop.ts"
import { place, tellFocus, whileOpen } from "./windows.ts"

/** The simulated system browser, in which links and the sign-in page open. It has separate cookies and a single tab. */
interface BrowserWindow extends DesktopWindow {
  title: string
  address: string
  bounds: DesktopWindow["bounds"]
}

/**
 * Keeps a page's links to apps from Chromium. An installed Chrome would ask whether to open the app, out of sight, and
 * keep all later clicks from the page.
 */
const PASS_ON_APP_LINKS = `navigation.addEventListener("navigate", (event) => {
  const { url } = event.destination
  if (${BROWSER_SCHEMES}.test(url)) return
  event.preventDefault()
  openAppLink(url)
})`

let current: BrowserWindow | null = null

const openWindow = (onAppLink: (url: string) => void): BrowserWindow => {
  const prepare = async (browserPage: BrowserPage): Promise<BrowserPage> => {
    const { page, targetId } = browserPage
    page.on("Page.loadEventFired", async () => {
      const { targetInfo } = await devTools.send("Target.getTargetInfo", { targetId })
      window.title = targetInfo.title
      window.address = targetInfo.url
      desktopChanged()
    })
    // The operating system passes links with an app's own scheme to that app. The page doesn't navigate.
    page.on("Runtime.bindingCalled", ({ payload }) => onAppLink(payload))
    // Only a server's redirect gets past the page's script.
    page.on("Network.requestWillBeSent", ({ request, type }) => {
      if (type === "Document" && isAppAddress(request.url)) onAppLink(request.url)
    })
    await Promise.all([
      page.send("Page.enable"),
      page.send("Network.enable"),
      page.send("Runtime.enable"),
      page.send("Runtime.addBinding", { name: "openAppLink" }),
      page.send("Page.addScriptToEvaluateOnNewDocument", { source: PASS_ON_APP_LINKS }),
    ])
    return browserPage
  }
  const opened = openPage("system-browser").then(prepare)
  const contents = { id: -1, opened }
  const window: BrowserWindow = {
    id: -1,
    title: "Browser",
    address: "",
    framed: true,
    visible: true,
    alwaysOnTop: false,
    focusable: true,
    clickThrough: false,
    bounds: { x: 420, y: 110, width: 1040, height: 760 },
    get surfaces() {
      const { height, width, x, y } = window.bounds
      const top = TITLE_BAR_HEIGHT + ADDRESS_BAR_HEIGHT
      return [{ contents, bounds: { x, y: y + top, width, height: height - top }, transparent: false }]
    },
    moveTo: (x, y) => {
      window.bounds = { ...window.bounds, x, y }
      desktopChanged()
    },
    requestClose: () => {
      current = null
      removeWindow(window)
      opened.then(({ targetId }) => closePage(targetId)).catch(() => {})
    },
    // The sign-in page notices by this that the app has opened.
    onFocusChange: (focused) => whileOpen(tellFocus(contents, focused)),
  }
  for (const surface of window.surfaces) whileOpen(place(surface.contents, surface.bounds))
  return window
}

/** A headless browser's own page for an unreachable address is empty. */
const UNREACHABLE = `<body style="margin: 20vh 0; text-align: center; font: 16px system-ui">
  This page can't be reached from the local desktop.`

const navigate = async (page: DevToolsSession, url: string): Promise<void> => {
  const { errorText, frameId } = await page.send("Page.navigate", { url })
  if (!errorText || errorText === "net::ERR_ABORTED") return // An aborted navigation leaves the previous page open.
  await page.send("Page.setDocumentContent", { frameId, html: UNREACHABLE })
}

export const openInSystemBrowser = async (url: string, onAppLink: (url: string) => void): Promise<void> => {
  if (!/^https?:/.test(url)) return
  current ??= openWindow(onAppLink)
  raiseWindow(current)
  focusWindow(current)
  const [surface] = current.surfaces
  const { page } = await surface!.contents.opened
  navigate(page, url).catch(() => {}) // The window has been closed meanwhile.
}
