import { MARA } from "#local/backend/world.ts"
import { withWebApp } from "./support/web-app.ts"

const VISITS = 50
/** The first visits load code and fill caches that stay. */
const WARM_UP = 10

/** Counts the timers that are waiting. It runs in the page before the app does, so it can use nothing of this file. */
const countTimers = () => {
  const waiting = new Set<unknown>()
  const { clearInterval, clearTimeout, setInterval, setTimeout } = window
  Object.assign(window, {
    waitingTimers: () => waiting.size,
    setTimeout: (run: (...args: ReadonlyArray<unknown>) => void, ms?: number, ...args: ReadonlyArray<unknown>) => {
      const id = setTimeout(() => {
        waiting.delete(id)
        run(...args)
      }, ms)
      waiting.add(id)
      return id
    },
    setInterval: (run: () => void, ms?: number) => {
      const id = setInterval(run, ms)
      waiting.add(id)
      return id
    },
    clearTimeout: (id: number) => void (waiting.delete(id), clearTimeout(id)),
    clearInterval: (id: number) => void (waiting.delete(id), clearInterval(id)),
  })
}

/** One page that goes through fifty threads, every other one with a call that runs and ends while it is open. */
export const benchLongSession = (): Promise<void> =>
  withWebApp(async ({ backend, page, signIn }) => {
    const { calls, threads } = backend.world
    await page.addInitScript(countTimers)
    const openRequests = new Set<object>()
    page.on("request", (request) => void openRequests.add(request))
    page.on("requestfinished", (request) => void openRequests.delete(request))
    page.on("requestfailed", (request) => void openRequests.delete(request))
    await signIn()
    const devtools = await page.context().newCDPSession(page)
    await devtools.send("Performance.enable")

    const sidebar = page.getByRole("navigation", { name: "Navigation sidebar" })
    const report = async (visits: number) => {
      await sidebar.getByRole("button", { name: "Home" }).click()
      await page.waitForTimeout(5000)
      await devtools.send("HeapProfiler.collectGarbage")
      const { metrics } = await devtools.send("Performance.getMetrics")
      const valueOf = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value
      const timers = await page.evaluate(() => (window as unknown as { waitingTimers: () => number }).waitingTimers())
      const heap = (valueOf("JSHeapUsedSize") / 1e6).toFixed(1)
      console.log(
        `  after ${visits}: ${openRequests.size} open requests, ${timers} timers, ${valueOf("JSEventListeners")} listeners, ${valueOf("Nodes")} nodes, ${heap} MB`,
      )
    }

    console.log("On Home, after visits of threads and calls in one page:")
    for (let visit = 1; visit <= VISITS; visit++) {
      const title = `Deal ${visit} of the day`
      const thread = threads.add({ ownerId: MARA.id, title })
      threads.addMessage(thread, { role: "assistant", content: `News about deal ${visit}` })
      const call = visit % 2 === 0 ? calls.addRecording(MARA.id, { threadId: thread.id, meetingTitle: title }) : null
      await sidebar.getByRole("button", { name: title }).first().click()
      await page.getByText(`News about deal ${visit}`).first().waitFor()
      if (call) {
        const speaker = { participantId: "ada", participantName: "Ada Vessim", spokenStartRelative: 1 }
        calls.addUtterance(call, { ...speaker, utteranceId: "a", text: `What does deal ${visit} cost?`, isFinal: true })
        await page.waitForTimeout(400)
        calls.end(call)
        await page.waitForTimeout(200)
      }
      if (visit === WARM_UP || visit === VISITS) await report(visit)
    }
  })
