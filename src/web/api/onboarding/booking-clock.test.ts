/*
 * Tests the exact milliseconds at which a booking changes its phase.
 */
import { expect, test } from "vitest"
import { bookingEndsAt, bookingPhase, serverClockOffset } from "./booking-clock.ts"

// The start is 180,000 ms away and joining opens 120,000 ms before it, hence 60,000. The end is at
// 3 + 45 = 48 minutes.
test.each([
  [59_999, "upcoming"],
  [60_000, "joinable"],
  [48 * 60_000 - 1, "joinable"],
  [48 * 60_000, "over"],
])(
  "%i ms after an answer three minutes before the start, a call is %s, however wrong the local clock",
  (elapsed, phase) => {
    const startsAt = "2026-03-02T09:00:00.000Z"
    const arrivedAt = 1000
    const now = arrivedAt + elapsed + serverClockOffset("2026-03-02T08:57:00.000Z", arrivedAt)
    expect(bookingPhase({ startsAt, endsAt: bookingEndsAt(startsAt) }, now)).toBe(phase)
  },
)
