import type { Locator, Page } from "playwright-core"
import type { Person } from "#local/backend/people/people-store.ts"
import { MARA } from "#local/backend/world.ts"
import type { Orvo } from "./orvo.ts"
import { eventually } from "./signed-in.ts"

export const button = (within: Page | Locator, name: string): Locator =>
  within.getByRole("button", { name, exact: true })

export const shows = (page: Page, text: string | RegExp): Promise<void> =>
  page.getByText(text, { exact: true }).first().waitFor()

const signedInAt = async (orvo: Orvo, path: string, person: Person): Promise<Page> => {
  const page = await orvo.openBrowser(path, person)
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
  return page
}

/** Opens a connector's detail page in a browser signed in as the person. */
export const connectorPage = async (orvo: Orvo, provider: string, person: Person = MARA): Promise<Page> => {
  const page = await signedInAt(orvo, `/settings/connectors/${provider}`, person)
  await page.getByTestId("connector-detail-slot").getByRole("heading", { level: 2 }).waitFor()
  return page
}

/** Opens the connector directory, under Customize, in a browser signed in as the person. */
export const directoryPage = (orvo: Orvo, person: Person = MARA): Promise<Page> =>
  signedInAt(orvo, "/customize?tab=connectors", person)

export const popupOf = async (opener: Locator): Promise<Page> =>
  (await Promise.all([opener.page().waitForEvent("popup"), opener.click()]))[0]

/** Opens the consent popup and presses the button named `decision`. Waits until the popup has closed itself. */
export const decideInPopup = async (opener: Locator, decision: string): Promise<void> => {
  const popup = await popupOf(opener)
  await button(popup, decision).click()
  await eventually(() => popup.isClosed()).toBe(true)
}

export const cutOpenerAt = (page: Page, consentPage: RegExp) =>
  page.context().route(consentPage, async (route) => {
    if (route.request().method() === "POST") return route.continue()
    const response = await route.fetch()
    await route.fulfill({ response, headers: { ...response.headers(), "cross-origin-opener-policy": "same-origin" } })
  })

export const blockPopups = (page: Page): Promise<void> => page.evaluate(() => void (window.open = () => null))

export const clipboardOf = (page: Page): Promise<string> => page.evaluate(() => navigator.clipboard.readText())
