// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { SUNNIVA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { bookingEndsAt } from "#web/api/onboarding/booking-clock.ts"
import { bookingQuery } from "../takeover/use-setup-path.ts"
import { bookingTimeLabel } from "./booking-times.ts"
import { HumanLedOnboardingPage } from "./human-led-onboarding-page.tsx"

const bookingIn = (hours: number) => {
  const startsAt = new Date(Date.now() + hours * 3_600_000).toISOString()
  return { startsAt, endsAt: bookingEndsAt(startsAt), joinUrl: "", cancelUrl: "", source: "manual" as const }
}

const showBooked = async () => {
  const backend = await connectToLocalBackend({ userId: SUNNIVA.id })
  backend.world.onboarding.change(SUNNIVA.id, { booking: bookingIn(1) })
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

test("a call booked on this page and moved in another tab shows its new time once it is read again", async () => {
  const addScript = vi.spyOn(document.body, "append").mockImplementation(() => {})
  onTestFinished(() => addScript.mockRestore())
  const { registry, world } = await renderApp(<HumanLedOnboardingPage />, { userId: SUNNIVA.id })
  await screen.findByText("Pick a time")
  const data = {
    meetingBookSucceeded: true,
    meetingsPayload: { bookingResponse: { startTime: bookingIn(1).startsAt } },
  }
  act(() => void window.dispatchEvent(new MessageEvent("message", { origin: "https://meetings.hubspot.com", data })))
  await screen.findByText("You’re booked")

  const moved = bookingIn(3)
  world.onboarding.change(SUNNIVA.id, { booking: moved })
  act(() => registry.refresh(bookingQuery))
  expect(await screen.findByText(new RegExp(bookingTimeLabel(new Date(moved.startsAt))))).toBeTruthy()
})
