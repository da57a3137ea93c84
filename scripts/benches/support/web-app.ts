import { join } from "node:path"
import { chromium, type Page } from "playwright-core"
import { APP_ORIGIN } from "#local/backend/hosts.ts"
import { type LocalBackend, startBackend } from "#local/backend/server.ts"
import { MARA } from "#local/backend/world.ts"
import { ROOT } from "../../builds.ts"
import { requireChromium } from "../../machine.mjs"
import { type EdgeServer, startEdgeServer } from "./edge-server.ts"

export interface WebApp {
  readonly backend: LocalBackend
  readonly edge: EdgeServer
  /** Blank at first, so that a bench can fill the backend's world before it calls `signIn`. */
  readonly page: Page
  /** As Mara. Resolves on Home, once its sidebar is live. */
  readonly signIn: () => Promise<void>
}

/** Runs a bench on the built web app in a browser, with a local backend of its own. */
export const withWebApp = async (bench: (app: WebApp) => Promise<void>): Promise<void> => {
  const backend = await startBackend({ webAppFolder: join(ROOT, "build/dist") })
  const edge = await startEdgeServer(backend.origin)
  const browser = await chromium.launch({ executablePath: requireChromium(), args: [...edge.browserFlags] })
  try {
    const page = await browser.newPage({ baseURL: APP_ORIGIN, viewport: { width: 1280, height: 800 } })
    const signIn = async () => {
      await page.goto("/login")
      await page.getByRole("button", { name: "Sign in with Google" }).click()
      await Promise.all([page.waitForResponse(/user-events/), page.getByRole("button", { name: MARA.name }).click()])
      await page.waitForTimeout(500) // The stream's opening reads the list once more.
    }
    await bench({ backend, edge, page, signIn })
  } finally {
    await browser.close()
    edge.stop()
    await backend.stop()
  }
}
