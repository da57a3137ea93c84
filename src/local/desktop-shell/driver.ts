import { chromium, type Page } from "playwright-core"
import { toBrowserAddress } from "./addresses.ts"
import type { LaunchedDesktop } from "./launch.ts"

const PAGE_LIMIT_MS = 10_000

/** Puts a browser driver on the pages of a desktop that was launched with `testDriver`. */
export const driveDesktop = async (desktop: LaunchedDesktop) => {
  const browser = await chromium.connectOverCDP(desktop.debuggingAddress!)
  const pages = () => browser.contexts().flatMap((context) => context.pages())
  return {
    /** The first page whose address, as the app knows it, begins with this one; waits until there is one. */
    pageAt: async (address: string): Promise<Page> => {
      const wanted = toBrowserAddress(address)
      for (const end = Date.now() + PAGE_LIMIT_MS; Date.now() < end;) {
        const found = pages().find((page) => page.url().startsWith(wanted))
        if (found) return found
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
      throw new Error(`No page at ${address}; there are: ${pages().map((page) => page.url())}`)
    },
  }
}
