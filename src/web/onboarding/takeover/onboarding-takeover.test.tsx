// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { SUNNIVA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { configurePage } from "#testing/page.ts"
import { renderApp, renderPageHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { useOnboardingStatus } from "#web/account/use-onboarding-status.ts"
import { bookingEndsAt } from "#web/api/onboarding/booking-clock.ts"
import { OnboardingTakeover, useHumanLedOnboardingFlag } from "./onboarding-takeover.tsx"

/**
 * Takes completion from the account's live state, so that reading the user again can end the
 * takeover while it is on screen.
 */
const Takeover = () => {
  const { isComplete } = useOnboardingStatus()
  return <OnboardingTakeover isOnboardingComplete={isComplete} bypassOnboardingTakeover={false} isDesktop={false} />
}

test("a newcomer who returns to the page is past what they have done elsewhere", async () => {
  const backend = await connectToLocalBackend({ userId: SUNNIVA.id })
  const { onboarding, people } = backend.world
  // One hour ahead, so the booking is still to come while the test runs.
  const startsAt = new Date(Date.now() + 3_600_000).toISOString()
  const booking = { startsAt, endsAt: bookingEndsAt(startsAt), joinUrl: "", cancelUrl: "", source: "manual" } as const
  onboarding.change(SUNNIVA.id, { booking })
  const { container } = await renderApp(<Takeover />, { backend, flags: { enable_human_led_onboarding: true } })
  await screen.findByText("You’re booked")

  onboarding.change(SUNNIVA.id, { setupPath: "web" })
  // The change in the backend alone doesn't reach the page; focus makes it read both the user and
  // the booking again.
  fireEvent.focus(window)
  expect(await screen.findByText("Which of these sound familiar?")).toBeTruthy()

  // Puts a changed copy into this world's map, which leaves the shared constant as it was.
  people.byId.set(SUNNIVA.id, { ...SUNNIVA, onboardingCompletedAt: startsAt })
  fireEvent.focus(window)
  // For a user who is done the takeover renders null, so an empty container is the sign.
  await until(() => container.textContent === "")
})

test.each([
  ["https://calls.example/orvo", true],
  ["", false],
])("without its flag, the scheduler URL %j enables human-led onboarding: %s", async (url, expected) => {
  // Both rows have a client key, so the URL alone decides the result.
  configurePage({ HARNESS_FF_CLIENT_SDK_KEY: "key", ONBOARDING_SCHEDULER_URL: url })
  const { result } = await renderPageHook(useHumanLedOnboardingFlag)
  expect(result.current).toBe(expected)
})
