import type { Page } from "playwright-core"
import { expect, onTestFinished } from "vitest"
import type { LocalBackend } from "#local/backend/server.ts"
import { APP_ORIGIN } from "#local/backend/hosts.ts"
import { MARA } from "#local/backend/world.ts"
import { launchBrowser } from "./browser.ts"
import { shows } from "./connecting.ts"
import { type Orvo, test } from "./orvo.ts"

const STREAMS = 12

const places: ReadonlyArray<[string, (orvo: Orvo) => Promise<{ readonly page: Page; readonly origin: string }>]> = [
  ["a browser", async (orvo) => ({ page: await orvo.openBrowser("/login"), origin: orvo.backend.origin })],
  ["the desktop app", async (orvo) => ({ page: (await orvo.startSignedIn()).mainWindow, origin: APP_ORIGIN })],
]

/** Resolves once every stream has responded. The returned function tells how each of them ended. */
const openStreams = async (page: Page, origin: string, backend: LocalBackend) => {
  const endings = await page.evaluateHandle(
    async ({ count, headers, url }) => {
      const opening = Array.from({ length: count }, () => fetch(url, { headers, cache: "no-store" }))
      return (await Promise.all(opening)).map((response) =>
        response.text().then(
          () => `${response.status} ended`,
          () => `${response.status} broke`,
        ),
      )
    },
    {
      count: STREAMS,
      url: `${origin}/api/v1/threads/user-events`,
      headers: { Authorization: `Bearer ${backend.tokenOf(MARA.id)}` },
    },
  )
  return () => endings.evaluate((all) => Promise.all(all))
}

test.for(places)("%s opens more than six event streams, and a network failure ends all", async ([, open], { orvo }) => {
  const { origin, page } = await open(orvo)
  const endings = await openStreams(page, origin, orvo.backend)
  orvo.backend.cutConnections()
  expect(await endings()).toEqual(Array.from({ length: STREAMS }, () => "200 broke"))
})

test("behind a proxy without HTTP/2, three tabs get answers and show a change from elsewhere", async ({ orvo }) => {
  const { tlsAddress, world } = orvo.backend
  const domain = new URL(APP_ORIGIN).hostname
  const flags = ["--disable-http2", `--host-resolver-rules=MAP ${domain} ${tlsAddress}`]
  const browser = await launchBrowser({ flags })
  onTestFinished(() => browser.close())
  const first = await orvo.openBrowser("about:blank", MARA, browser)
  const [session] = await first.context().cookies()
  await first.context().addCookies([{ ...session!, domain }])

  const thread = world.threads.add({ ownerId: MARA.id, title: "Pilot" })
  const tabs = [first, await first.context().newPage(), await first.context().newPage()]
  for (const [index, tab] of tabs.entries()) {
    world.assistant.switches.planNextTurn({ reply: { text: `Answer ${index}` } })
    await tab.goto(`${APP_ORIGIN}/threads/${thread.id}`)
    await tab.getByRole("textbox", { name: "Message input" }).fill("Where does this deal stand?")
    await tab.keyboard.press("Enter")
    await shows(tab, `Answer ${index}`)
  }
  world.threads.change(thread, { title: "Renamed" })
  for (const tab of tabs) await shows(tab, "Renamed")
})
