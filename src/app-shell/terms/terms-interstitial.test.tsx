// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { UserSettingsGroup } from "#web/api/account/user-settings-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { stopClock, until } from "#testing/time.ts"
import { TermsGate } from "./terms-gate.tsx"
import { TermsInterstitial } from "./terms-interstitial.tsx"

const PROFILE = "/api/v1/user/profile"
const STATUS = "/api/v1/terms/status"
const PAGES = { "/terms": <TermsInterstitial />, "/home": <TermsGate>Inside</TermsGate> }
const continueButton = () => screen.getByRole<HTMLButtonElement>("button", { name: "Continue" })

test.each([
  ["for a moment keeps nobody out who has accepted", 2, "/home?welcome=1"],
  ["for longer leads to the terms page", Infinity, "/terms?returnTo=%2Fhome"],
])("a status that can't be read %s", async (_name, times, expected) => {
  const { controls } = await connectToLocalBackend()
  controls.addFault({ path: STATUS, refuse: { status: 500 }, times })
  const advance = stopClock()
  const { address } = await renderPage(null, { at: "/home?welcome=1", routes: PAGES })
  for (const [reads, delay] of [500, 3000].entries()) {
    await until(() => controls.requestsTo(STATUS).length > reads)
    await advance(delay)
  }
  await until(() => screen.queryByText(/^Inside|^Before you get started/))
  expect(address()).toBe(expected)
})

test("accepting waits for the profile, signs with a name within the limit, and never returns to another site", async () => {
  const { controls } = await connectToLocalBackend()
  await ApiClient.mutation(UserSettingsGroup, "updateUserProfile")({ payload: { displayName: "x".repeat(101) } })
  controls.addFault({ path: PROFILE, refuse: { status: 500 } })
  const { address } = await renderPage(null, {
    at: `/terms?returnTo=${encodeURIComponent("/\t/evil.example")}`,
    routes: PAGES,
  })

  fireEvent.click(await screen.findByRole("checkbox"))
  const retry = await screen.findByRole("button", { name: "Try again" })
  expect(continueButton().disabled).toBe(true)
  fireEvent.click(retry)
  await waitFor(() => expect(continueButton().disabled).toBe(false))

  fireEvent.click(continueButton())
  await waitFor(() => expect(address()).toBe("/"))
  expect(controls.requestsTo("/api/v1/terms/accept")[0]?.body).toBe('{"signerName":"mara"}')
})

test("a profile that has loaded isn't reported as missing when it can't be read again", async () => {
  const { controls } = await connectToLocalBackend()
  await renderPage(<TermsInterstitial />)
  fireEvent.click(await screen.findByRole("checkbox"))
  await waitFor(() => expect(continueButton().disabled).toBe(false))
  controls.addFault({ path: PROFILE, refuse: { status: 500 }, times: Infinity })
  const advance = stopClock()
  fireEvent.focus(window)
  while (controls.requestsTo(PROFILE).length < 3) await advance(READ_RETRY.firstMs) // The failed read is repeated.
  expect(screen.queryByRole("alert")).toBeNull()
})

test("terms that were accepted in another tab are no longer asked for when the user returns to this one", async () => {
  await connectToLocalBackend()
  const { address } = await renderPage(null, { at: "/terms?returnTo=%2Fhome", routes: PAGES })
  await screen.findByRole("checkbox")
  fireEvent.focus(window)
  await screen.findByText("Inside")
  expect(address()).toBe("/home")
})
