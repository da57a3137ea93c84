import type { Page } from "playwright-core"
import { expect } from "vitest"
import type { LocalBackend } from "#local/backend/server.ts"
import { APP_ORIGIN } from "#local/backend/hosts.ts"
import { MARA } from "#local/backend/world.ts"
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
