import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { type Browser, chromium } from "playwright-core"
import { chromiumFlags } from "#local/desktop-shell/chromium.ts"
import { requireChromium } from "../scripts/machine.mjs"

/** Starts an ordinary browser, with the same flags as the local desktop's, and with scrollbars only on request. */
export const launchBrowser = async ({
  flags = [] as ReadonlyArray<string>,
  showsScrollbars = false,
} = {}): Promise<Browser> => {
  const profile = mkdtempSync(join(tmpdir(), "orvo-browser-"))
  const browser = await chromium.launch({
    executablePath: requireChromium(),
    ignoreDefaultArgs: true,
    args: [...chromiumFlags({ profile, localHosts: undefined }), ...flags].filter(
      (flag) => !(showsScrollbars && flag === "--hide-scrollbars"),
    ),
  })
  return browser.once("disconnected", () => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }))
}
