// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { SUNNIVA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { bookingEndsAt } from "#web/api/onboarding/booking-clock.ts"
import { HumanLedOnboardingPage } from "./human-led-onboarding-page.tsx"

const showBooked = async () => {
  const backend = await connectToLocalBackend({ userId: SUNNIVA.id })
  const startsAt = new Date(Date.now() + 3_600_000).toISOString()
  const booking = { startsAt, endsAt: bookingEndsAt(startsAt), joinUrl: "", cancelUrl: "", source: "manual" as const }
  backend.world.onboarding.change(SUNNIVA.id, { booking })
  const release = backend.controls.hold({ path: "/api/v1/user/profile" })
  return { release, ...(await renderApp(<HumanLedOnboardingPage />, { backend })) }
}

test("a booked user waits for the call, and not for the profile, which only the scheduler needs", async () => {
  const { release } = await showBooked()
  expect(await screen.findByText(`A calendar invite is on its way to ${SUNNIVA.email}.`)).toBeTruthy()
  release()
})

test("choosing the web fails when the saved choice can't be read back", async () => {
  const { controls, release } = await showBooked()
  release()
  const choice = await screen.findByRole("button", { name: "Use Orvo on the web" })
  controls.addFault({ path: "/api/v1/human-led-onboarding/booking", refuse: { status: 500 } })
  fireEvent.click(choice)
  expect((await screen.findByRole("alert")).textContent).toContain(
    "we couldn’t save your choice to use Orvo on the web",
  )
})
