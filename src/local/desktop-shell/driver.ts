import { chromium, type Page } from "playwright-core"
import { toBrowserAddress } from "./addresses.ts"
import type { LaunchedDesktop } from "./launch.ts"

const PAGE_LIMIT_MS = 10_000

/** Puts a browser driver on the pages of a desktop that was launched with `testDriver`. */
export const driveDesktop = async (desktop: LaunchedDesktop) => {
  let connectedTo = desktop.debuggingAddress!
  let browser = await chromium.connectOverCDP(connectedTo)
  /** An app that has relaunched itself has another browser. */
  const reconnect = async () => {
    if (desktop.debuggingAddress === connectedTo) return
    connectedTo = desktop.debuggingAddress!
    browser = await chromium.connectOverCDP(connectedTo)
  }
  const pages = () => browser.contexts().flatMap((context) => context.pages())
  const pagesAt = (address: string) => pages().filter((page) => page.url().startsWith(toBrowserAddress(address)))
  return {
    /** The pages that are there now, for an address that several windows show. */
    pagesAt,
    /** The first page whose address, as the app knows it, begins with this one; waits until there is one. */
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
