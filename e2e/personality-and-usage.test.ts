import { readFile } from "node:fs/promises"
import type { Page } from "playwright-core"
import { expect } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { seriousFaults } from "./accessibility.ts"
import { test } from "./orvo.ts"
import { chooseAccountAction, eventually, signedInPage } from "./signed-in.ts"

const openSection = async (page: Page, name: string) => {
  await chooseAccountAction(page, "Settings")
  await page.getByRole("dialog").getByRole("button", { name }).click()
}

test("personality scales are set by pointer and keyboard, and survive a reload", async ({ orvo }) => {
  const page = await signedInPage(orvo)
  await openSection(page, "Personality")
  await page.getByText("Conversational", { exact: true }).click()
  await page.getByText(/^Oh, Corlane is a good one/).waitFor()
  await page.keyboard.press("Tab")
  await page.keyboard.press("ArrowLeft")
  await eventually(() => orvo.backend.world.personality.of(MARA.id)).toMatchObject({
    communicationStyle: 3,
    initiative: 1,
  })
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([])

  await page.goto(`${orvo.backend.origin}/home`)
  await openSection(page, "Personality")
  await page.getByRole("radio", { name: "Responsive", checked: true }).waitFor()
})

test("the usage dashboard loads on demand, and its export has a row for each request", async ({ orvo }) => {
  orvo.backend.setFlag("enable_usage_settings_page", true)
  const page = await signedInPage(orvo)
  const dashboardCode = () => orvo.backend.controls.requestsTo(/usage-dashboard/)
  expect(dashboardCode()).toHaveLength(0)
  await openSection(page, "LLM Usage")
  const requests = Number(await page.getByRole("dialog").getByRole("definition").last().textContent())
  expect(dashboardCode()).toHaveLength(1)
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([])

  const [download] = await Promise.all([
    page.waitForEvent("download"),
    page.getByRole("button", { name: "Export CSV" }).click(),
  ])
  expect(download.suggestedFilename()).toMatch(/^usage-\d{4}-\d\d-\d\d-to-\d{4}-\d\d-\d\d\.csv$/)
  const [_header, ...rows] = (await readFile(await download.path(), "utf8")).trim().split("\r\n")
  expect(requests).toBeGreaterThan(0)
  expect(rows).toHaveLength(requests)
})
