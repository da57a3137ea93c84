import type { Page } from "playwright-core"
import { expect } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { seriousFaults } from "./accessibility.ts"
import { test } from "./orvo.ts"
import { eventually, pathOf, signedInPage } from "./signed-in.ts"

const rows = (page: Page) => page.locator("main [data-thread-row-id]")
const queryOf = (page: Page) => new URL(page.url()).search

const choose = async (page: Page, title: string, action: string) => {
  await rows(page).filter({ hasText: title }).getByRole("button", { name: "Thread actions" }).press("Enter")
  await page.getByRole("menuitem", { name: action }).press("Enter")
}

test("a thread is found, renamed, moved and opened in its workspace", async ({ orvo }) => {
  orvo.backend.world.threads.add({ ownerId: MARA.id, title: "Ostrel kickoff" })
  const page = await signedInPage(orvo, "/threads")
  await rows(page).first().waitFor()
  expect(await seriousFaults(page, "main")).toEqual([])

  // After use by mouse, neither a menu nor a deletion leaves a focus ring.
  for (const action of ["Pin", "Delete"]) {
    await rows(page).last().hover()
    await rows(page).last().getByRole("button", { name: "Thread actions" }).click()
    await page.getByRole("menuitem", { name: action }).click()
    await page.locator("main button:focus:not(:focus-visible)").waitFor()
  }

  await page.getByRole("searchbox").fill("nobody")
  await page.getByText("No threads found").waitFor()
  await page.getByRole("searchbox").fill("ostrel kick")
  await page.getByText("1 thread", { exact: true }).waitFor()

  await choose(page, "Ostrel kickoff", "Rename")
  await page.getByLabel("Thread name").fill("Ostrel kickoff notes")
  await page.keyboard.press("Enter")
  await choose(page, "Ostrel kickoff notes", "Move to workspace")
  await page.getByRole("dialog").getByText("Renewals").click()
  // Not a response, since the next read of the list may cut it off.
  const reread = page.waitForEvent("requestfinished", (request) => request.url().includes("/threads/paginated"))
  await page.getByRole("button", { name: "Save changes" }).click()
  await reread
  await page.getByRole("dialog").waitFor({ state: "detached" })

  await rows(page).getByText("Ostrel kickoff notes").click()
  await eventually(() => pathOf(page)).toMatch(/^\/workspaces\/[^/]+\/threads\/[^/]+$/)
})

test("deleting the last thread on a page leads to the previous page, and undo corrects the number of threads", async ({
  orvo,
}) => {
  const { threads } = orvo.backend.world
  const seeded = threads.all.filter(({ ownerId, isUnlisted }) => ownerId === MARA.id && !isUnlisted)
  for (let count = seeded.length; count < 25; count++) threads.add({ ownerId: MARA.id, title: `Deal ${count}` })
  const page = await signedInPage(orvo, "/threads?page=7")
  await eventually(() => queryOf(page)).toBe("?page=2")
  await eventually(() => rows(page).count()).toBe(1)

  await choose(page, "", "Delete")
  await eventually(() => queryOf(page)).toBe("?page=1")
  await page.getByText("24 threads", { exact: true }).waitFor()
  await eventually(() => page.evaluate(() => document.activeElement?.textContent)).toBe("Threads")
  await page.getByRole("button", { name: "Undo" }).click()
  await page.getByText("25 threads", { exact: true }).waitFor()
})

test("in the desktop app, the headings of all pages in the sidebar are at the same height", async ({ orvo }) => {
  orvo.backend.setFlag("enable_automations", true)
  const { mainWindow: app } = await orvo.startSignedIn()
  const topOf = (name: string) =>
    app.getByRole("heading", { level: 1, name }).evaluate((heading) => heading.getBoundingClientRect().top)
  const open = (name: string) => app.getByRole("button", { name, exact: true }).click()
  await open("Threads")
  const top = await topOf("Threads")
  for (const name of ["Workspaces", "Artifacts", "Automations", "Customize"]) {
    await open(name)
    await eventually(() => topOf(name)).toBe(top)
  }
})
