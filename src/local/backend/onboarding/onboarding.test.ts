/*
 * Drives the onboarding endpoints through a web client and checks the results against the
 * backend's own stores. One test follows a user from the pain points to the finished onboarding,
 * the other covers booking a call. The steps within each test build on each other, so their order
 * matters.
 */
import { expect, test } from "vitest"
import { bookingEndsAt } from "#web/api/onboarding/booking-clock.ts"
import { PRIYA } from "../team/individuals.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"

const NOON = "2026-03-10T12:00:00.000Z"

/**
 * With only a start, the end comes from bookingEndsAt and the window has the full length. Passing
 * an end overrides that.
 */
const bookingAt = (startsAt: string, endsAt = bookingEndsAt(startsAt)) => ({
  payload: { startsAt, endsAt, joinUrl: "", source: "scheduler" as const },
})

test("completing the onboarding creates one thread, which refers to the user's answers", async () => {
  const { clientOf, world } = await connectWeb()
  const priya = clientOf(PRIYA.id)
  await run(priya.onboarding.capturePainPoints({ payload: { painPoints: ["miss_key_details"] } }))
  expect(await refusalOf(priya.webResearch.kickoffResearch({ payload: { url: "mailto:a@b.example" } }))).toBe(
    "InvalidWebsiteUrl",
  )
  await run(priya.webResearch.kickoffResearch({ payload: { url: "https://halvorn.example/about" } }))

  const completion = await run(priya.onboarding.completeOnboarding())
  // Completing twice must give the same thread id and time, which a second thread would change.
  expect(await run(priya.onboarding.completeOnboarding())).toEqual(completion)
  expect(await run(priya.userAuth.getMe())).toMatchObject({ onboardingCompletedAt: completion.onboardingCompletedAt })
  const { messages } = world.threads.all.find(({ id }) => id === completion.gettingStartedThreadId)!
  // The list has one entry, so the thread must hold exactly one message. The s flag lets the
  // pattern match across line breaks.
  expect(messages.map(({ content }) => content)).toEqual([expect.stringMatching(/action items.*halvorn\.example/s)])
})

test("a booking gets its appointment's cancellation link, and must be a full session that hasn't ended", async () => {
  const { advance, clientOf, world } = await connectWeb()
  const { humanLedOnboarding } = clientOf(PRIYA.id)
  world.onboarding.makeAppointment(PRIYA.email, Date.parse(NOON))
  const booking = await run(humanLedOnboarding.recordBooking(bookingAt(NOON)))
  expect(booking.cancelUrl).toContain(world.onboarding.appointments[0]!.cancelId)

  await run(humanLedOnboarding.setSetupPath({ payload: { setupPath: "web" } }))
  advance(60_000)
  // The clock stood at 09:00 before it was advanced by 60,000 ms.
  const serverNow = "2026-03-10T09:01:00.000Z"
  expect(await run(humanLedOnboarding.getBooking())).toEqual({ booking, serverNow, setupPath: "web" })

  // The first window has no length, as it ends when it starts. The second has the full length but
  // must count as over at 09:01.
  for (const refused of [bookingAt(NOON, NOON), bookingAt("2026-03-10T08:16:00.000Z")]) {
    expect(await refusalOf(humanLedOnboarding.recordBooking(refused))).toBe("InvalidBookingWindow")
  }
})
