import type { Page } from "playwright-core"
import { expect } from "vitest"
import { seriousFaults } from "./accessibility.ts"
import { test } from "./orvo.ts"

const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).click()
const addressOf = (page: Page) => page.url().replace(new URL(page.url()).origin, "")
const expectAddress = (page: Page, address: string) => expect.poll(() => addressOf(page)).toBe(address)

/** A page that requires sign-in but is also available before onboarding. */
const GUARDED = "/auth/chat/callback"

const PUBLIC = "/auth/data-sources/teams/approval-success"

test("a new user signs in, accepts the terms, reaches the requested page, stays signed in after a reload and signs out in all tabs", async ({
  orvo,
}) => {
  // The OAuth callback page gets its query back after the sign-in. The URLs in between must not contain it.
  const query = "?error=access_denied"
  const page = await orvo.openBrowser(`${GUARDED}${query}`)
  const returnTo = `?returnTo=${encodeURIComponent(GUARDED)}`
  await expectAddress(page, `/login${returnTo}`)
  await page.getByRole("button", { name: "Sign in with Microsoft" }).waitFor()
  expect(await seriousFaults(page)).toEqual([])
  // The boot entry and the first requests share one attempt at a silent sign-in.
  expect(orvo.backend.controls.requestsTo("/authorize")).toHaveLength(1)

  await press(page, "Sign in with Google")
  await press(page, /Sunniva Roth/)
  await expectAddress(page, `/terms${returnTo}`)
  expect(await page.getByLabel("Email").inputValue()).toBe("sunniva@halvorn.example")
  expect(await page.getByRole("button", { name: "Continue" }).isDisabled()).toBe(true)
  expect(await seriousFaults(page)).toEqual([])

  orvo.backend.controls.addFault({ path: "/api/v1/terms/accept", refuse: { status: 500 } })
  await page.getByRole("checkbox").check()
  await press(page, "Continue")
  await page.getByText("Failed to accept terms. Please try again.").waitFor()
  await press(page, "Continue")
  await expectAddress(page, GUARDED + query)
  expect(orvo.backend.controls.requestsTo("/api/v1/terms/accept").at(-1)?.body).toBe('{"signerName":"Sunniva Roth"}')

  // Feature flags are requested only after the sign-in and the terms.
  await Promise.all([page.waitForResponse(/\/flags\/client\/auth/), page.reload()])
  expect(addressOf(page)).toBe(GUARDED + query)
  expect(await page.evaluate(() => JSON.stringify([localStorage, sessionStorage]))).not.toMatch(/eyJ/)

  // Before onboarding, there is no sidebar with an account menu, only this button.
  expect(await seriousFaults(page)).toEqual([])
  const otherTab = await page.context().newPage()
  await otherTab.goto(orvo.backend.origin + GUARDED)
  await otherTab.getByRole("button", { name: "Log out" }).waitFor()
  const publicTab = await page.context().newPage()
  await Promise.all([publicTab.waitForResponse(/\/auth\/me$/), publicTab.goto(orvo.backend.origin + PUBLIC)])
  await Promise.all([publicTab.waitForEvent("load"), press(page, "Log out")])
  await expectAddress(page, "/logout")
  await expectAddress(otherTab, "/login")
  await expectAddress(publicTab, PUBLIC)
})

test("signing out ends the identity session, and the login page shows the sign-in method used last", async ({
  orvo,
}) => {
  const page = await orvo.openBrowser("/?utm_source=news")
  await expectAddress(page, "/signup?utm_source=news")
  await press(page, "Sign up with Microsoft")
  await press(page, /Sunniva Roth/)
  await press(page, "Back")
  await expectAddress(page, "/logout")
  await page.getByText("Last time you signed in with Microsoft").waitFor()

  await page.goto(orvo.backend.origin)
  await expectAddress(page, "/login")
})

test("signing in by email uses a popup, and a return path to another site is replaced by Home", async ({ orvo }) => {
  const page = await orvo.openBrowser(`/login?returnTo=${encodeURIComponent("/\t/evil.example")}`)
  const [popup] = await Promise.all([page.waitForEvent("popup"), press(page, "Sign in with email")])
  await press(popup, /Mara Whitlock/)
  await expectAddress(page, "/home")
})

test("a cancelled sign-up returns to the sign-up page with a message that can be dismissed", async ({ orvo }) => {
  const page = await orvo.openBrowser("/signup")
  await press(page, "Sign up with Google")
  await press(page, "Cancel")
  await page.getByRole("alert").getByText("The sign-in was cancelled.").waitFor()
  await press(page, "Dismiss error")
  await expectAddress(page, "/signup")
  expect(await page.getByRole("alert").count()).toBe(0)
})

test("the stored theme is applied before the app's code runs", async ({ orvo }) => {
  const page = await orvo.openBrowser("/health")
  await page.route("**/assets/*.js", (route) => route.abort())
  const themeAfterStoringLight = async () => {
    await page.evaluate(() => localStorage.setItem("app-shell:theme", "light"))
    await page.goto(`${orvo.backend.origin}/login`)
    return page.evaluate(() => [
      document.documentElement.className,
      ...[...document.querySelectorAll<HTMLMetaElement>('meta[name="theme-color"]')].map(({ content }) => content),
    ])
  }
  // An earlier release stored "light" as its default, so the first stored "light" is ignored.
  expect(await themeAfterStoringLight()).toEqual(["dark", "#c8f135", "#c8f135"])
  expect(await themeAfterStoringLight()).toEqual(["", "#d6199a", "#d6199a"])
})

test.for([
  ["**/assets/signup-*.js", 2, /Failed to fetch dynamically imported module/],
  ["**/env-config.js", 2, "Sign up with Microsoft"],
  ["**/assets/*.css", 2, "Sign up with Microsoft"],
  ["**/assets/*.js", 1, "Sign up with Microsoft"],
] as const)(
  "with %s missing in %d loads, the page reloads once and shows %s",
  async ([files, misses, text], { orvo }) => {
    const page = await orvo.openBrowser("/health")
    let loads = 0
    page.on("request", (request) => {
      if (request.isNavigationRequest() && request.url().endsWith("/signup")) loads++
    })
    await page.route(files, (route) => (loads > misses ? route.continue() : route.fulfill({ status: 404 })))
    await page.goto(`${orvo.backend.origin}/signup`, { waitUntil: "commit" })
    await expect.poll(() => loads).toBe(2)
    await page.getByText(text).waitFor()
    expect(loads).toBe(2)
  },
)

test.for([
  ["MARKETING_GTM_ID", "https://www.googletagmanager.com/gtm.js?id=7"],
  ["HUBSPOT_PORTAL_ID", "https://js.hs-scripts.com/7.js"],
])("the script of %s runs on the login page but not in the signed-in app", async ([setting, script], { orvo }) => {
  const page = await orvo.openBrowser("/health")
  await page.route("**/env-config.js", async (route) => {
    const extra = JSON.stringify({ [setting!]: "7" })
    await route.fulfill({ body: `${await (await route.fetch()).text()}; Object.assign(window._appEnv, ${extra})` })
  })
  await page.route(/^https:/, (route) => route.abort())
  const scripts = () =>
    page
      .locator("#marketing-gtm, #hs-script-loader")
      .evaluateAll((all) => all.map((script) => script.getAttribute("src")))

  await page.goto(`${orvo.backend.origin}/login`)
  await expect.poll(scripts).toEqual([script])
  await page.evaluate(() => Object.assign(window, { isLoginDocument: true }))
  const [popup] = await Promise.all([page.waitForEvent("popup"), press(page, "Sign in with email")])
  await Promise.all([page.waitForResponse(/\/flags\/client\/auth/), press(popup, /Mara Whitlock/)])
  expect([addressOf(page), await scripts()]).toEqual(["/home", []])
  expect(await page.evaluate(() => "isLoginDocument" in window)).toBe(false)
})
