import { useEffect, useState } from "react"
import { bookingPhase } from "#web/api/onboarding/booking-clock.ts"
import type { OnboardingBookingWire } from "#web/api/onboarding/booking.ts"
import { useServerNow } from "./server-clock.ts"

const TICK_MS = 1000
/** The end is announced for a moment, before the page asks for another time. */
const AFTER_END_MS = 1000

/** Where the onboarding call stands by the backend's clock, to the second. */
export const useBookingPhase = (booking: OnboardingBookingWire | null) => {
  const serverNow = useServerNow()
  const [now, setNow] = useState(serverNow)
  const hasEnded = booking !== null && now >= Date.parse(booking.endsAt) + AFTER_END_MS
  const isAwaited = booking !== null && !hasEnded
  useEffect(() => {
    if (!isAwaited) return
    const timer = setInterval(() => setNow(serverNow()), TICK_MS)
    return () => clearInterval(timer)
  }, [isAwaited, serverNow])
  return { now, hasEnded, phase: booking && bookingPhase(booking, now) }
}
