// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { UserSettingsGroup } from "#web/api/account/user-settings-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { TermsGate } from "./terms-gate.tsx"
import { TermsInterstitial } from "./terms-interstitial.tsx"

const PAGES = { "/terms": <TermsInterstitial />, "/home": <TermsGate>Inside</TermsGate> }
const continueButton = () => screen.getByRole<HTMLButtonElement>("button", { name: "Continue" })

test("a status that can't be read leads to the terms page", async () => {
  const { controls } = await connectToLocalBackend()
  controls.addFault({ path: "/api/v1/terms/status", refuse: { status: 500 } })
  const { address } = await renderPage(null, { at: "/home?welcome=1", routes: PAGES })
  await waitFor(() => expect(address()).toBe("/terms?returnTo=%2Fhome"))
})

test("accepting waits for the profile, signs with a name within the limit, and never returns to another site", async () => {
  const { controls } = await connectToLocalBackend()
  await ApiClient.mutation(UserSettingsGroup, "updateUserProfile")({ payload: { displayName: "x".repeat(101) } })
  controls.addFault({ path: "/api/v1/user/profile", refuse: { status: 500 } })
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

test("terms that were accepted in another tab are no longer asked for when the user returns to this one", async () => {
  await connectToLocalBackend()
  const { address } = await renderPage(null, { at: "/terms?returnTo=%2Fhome", routes: PAGES })
  await screen.findByRole("checkbox")
  fireEvent.focus(window)
  await screen.findByText("Inside")
  expect(address()).toBe("/home")
})
