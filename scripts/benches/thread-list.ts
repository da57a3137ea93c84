import type { Page } from "playwright-core"
import { MARA } from "#local/backend/world.ts"
import { benchSteps, nextFrame } from "./support/main-thread.ts"
import { withWebApp } from "./support/web-app.ts"

const THREADS = 1000

const loadEveryPage = async (page: Page) => {
  const showMore = page.getByRole("button", { name: "Show more", exact: true })
  await showMore.waitFor()
  for (let hasMore = true; hasMore;) {
    const [response] = await Promise.all([page.waitForResponse(/threads\/nav\?cursor/), showMore.click()])
    hasMore = ((await response.json()) as { readonly nextCursor: string | null }).nextCursor !== null
    await nextFrame(page)
  }
}

/** The sidebar of the built web app with a thousand threads loaded. */
export const benchThreadList = (): Promise<void> =>
  withWebApp(async ({ backend, page, signIn }) => {
    const threads = Array.from({ length: THREADS }, (_, index) =>
      backend.world.threads.add({ ownerId: MARA.id, title: `Deal ${index}` }),
    )
    await signIn()
    await loadEveryPage(page)
    await page.mouse.move(140, 400)
    await page.getByRole("button", { name: /sidebar$/ }).focus()

    await benchSteps(page, {
      title: `Sidebar with ${THREADS} threads`,
      steps: {
        scrolling: () => page.mouse.wheel(0, -120),
        "a live reply": async (round) => {
          backend.world.threads.addMessage(threads[round * 20]!, { role: "assistant", content: "News" })
          await page.waitForTimeout(20)
        },
      },
    })
    await benchSteps(page, {
      title: "The same sidebar",
      steps: { "collapsing or expanding": () => page.keyboard.press("Enter") },
      hasMedianBudget: false,
    })
  })
