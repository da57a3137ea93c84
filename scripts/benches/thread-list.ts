import { join } from "node:path"
import { chromium, type Page } from "playwright-core"
import { startBackend } from "../../src/local/backend/server.ts"
import { MARA } from "../../src/local/backend/world.ts"
import { ROOT } from "../builds.ts"
import { requireChromium } from "../machine.mjs"

const THREADS = 1000
const ROUNDS = 40

const nextFrame = (page: Page) =>
  page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))))

/** Runs a step many times, and says how much script each time cost. A step takes two frames or more. */
const scriptCost = async (page: Page, step: (round: number) => Promise<unknown>): Promise<string> => {
  const devtools = await page.context().newCDPSession(page)
  // The thread's own time, so that a busy machine doesn't count against the page.
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" })
  const scriptMs = async () =>
    1000 * (await devtools.send("Performance.getMetrics")).metrics.find(({ name }) => name === "ScriptDuration")!.value
  const costs: Array<number> = []
  for (let round = 0; round < ROUNDS; round++) {
    const before = await scriptMs()
    await step(round)
    await nextFrame(page)
    costs.push((await scriptMs()) - before)
  }
  await devtools.detach()
  costs.sort((one, other) => one - other)
  return `median ${costs[ROUNDS >> 1]!.toFixed(1)} ms, worst ${costs.at(-1)!.toFixed(1)} ms`
}

const loadEveryPage = async (page: Page) => {
  const showMore = page.getByRole("button", { name: "Show more" })
  await showMore.waitFor()
  for (let hasMore = true; hasMore;) {
    const [response] = await Promise.all([page.waitForResponse(/threads\/nav\?cursor/), showMore.click()])
    hasMore = ((await response.json()) as { readonly nextCursor: string | null }).nextCursor !== null
    await nextFrame(page)
  }
}

/** The sidebar of the built web app with a thousand threads loaded. */
export const benchThreadList = async (): Promise<void> => {
  const backend = await startBackend({ webAppFolder: join(ROOT, "build/dist") })
  const threads = Array.from({ length: THREADS }, (_, index) =>
    backend.world.threads.add({ ownerId: MARA.id, title: `Deal ${index}` }),
  )
  const browser = await chromium.launch({ executablePath: requireChromium() })
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
    await page.goto(`${backend.origin}/login`)
    await page.getByRole("button", { name: "Sign in with Google" }).click()
    await Promise.all([page.waitForResponse(/user-events/), page.getByRole("button", { name: MARA.name }).click()])
    await page.waitForTimeout(500) // The stream's opening reads the list once more.
    await loadEveryPage(page)

    await page.mouse.move(140, 400)
    const steps = {
      scrolling: () => page.mouse.wheel(0, -120),
      "a live reply": async (round: number) => {
        backend.world.threads.addMessage(threads[round * 20]!, { role: "assistant", content: "News" })
        await page.waitForTimeout(20)
      },
      "collapsing or expanding": () => page.getByRole("button", { name: /sidebar$/ }).click(),
    }
    console.log(
      `Sidebar with ${THREADS} threads, script for each step (a frame: at most 16 ms in the median, 50 ms at worst)`,
    )
    for (const [name, step] of Object.entries(steps)) console.log(`  ${name}: ${await scriptCost(page, step)}`)
  } finally {
    await browser.close()
    await backend.stop()
  }
}
