import { chromium, type Page } from "playwright-core"
import { toBrowserAddress } from "./addresses.ts"
import type { LaunchedDesktop } from "./launch.ts"

const PAGE_LIMIT_MS = 10_000

/** Connects Playwright to the pages of a desktop that was launched with `testDriver`. */
export const driveDesktop = async (desktop: LaunchedDesktop) => {
  let connectedTo = desktop.debuggingAddress!
  let browser = await chromium.connectOverCDP(connectedTo)
  /** After a relaunch, the app has a new browser. */
  const reconnect = async () => {
    if (desktop.debuggingAddress === connectedTo) return
    connectedTo = desktop.debuggingAddress!
    browser = await chromium.connectOverCDP(connectedTo)
  }
  const pages = () => browser.contexts().flatMap((context) => context.pages())
  const pagesAt = (address: string) => pages().filter((page) => page.url().startsWith(toBrowserAddress(address)))
  return {
    /** All open pages with this URL, for URLs that several windows show. */
    pagesAt,
    /** Waits for a page whose URL, as the app knows it, starts with this one. */
    pageAt: async (address: string): Promise<Page> => {
      for (const end = Date.now() + PAGE_LIMIT_MS; Date.now() < end;) {
        await reconnect()
        const [found] = pagesAt(address)
        if (found) return found
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
      throw new Error(`No page at ${address}; there are: ${pages().map((page) => page.url())}`)
    },
  }
}
