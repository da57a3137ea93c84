import { RegistryContext } from "@effect/atom-react"
import { use, useRef, useState } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { bookingEndsAt } from "#web/api/onboarding/booking-clock.ts"
import type { BookingSource, OnboardingBookingWire } from "#web/api/onboarding/booking.ts"
import { HumanLedOnboardingGroup } from "#web/api/onboarding/human-led-onboarding-group.ts"
import { bookingQuery } from "../takeover/use-setup-path.ts"
import { saveInTime } from "../save-in-time.ts"

const recordBookingMutation = ApiClient.mutation(HumanLedOnboardingGroup, "recordBooking")

export interface NewBooking {
  readonly startsAt: Date
  readonly joinUrl: string
  readonly source: BookingSource
}

const payloadOf = ({ startsAt: start, ...booking }: NewBooking) => {
  const startsAt = start.toISOString()
  return { ...booking, startsAt, endsAt: bookingEndsAt(startsAt) }
}

export type BookingSaveState = "idle" | "recording" | "failed"

/** Saves the scheduler's bookings one at a time. Of those made during a save, only the latest is saved next. */
export const useBookingSave = (onSaved: (booking: OnboardingBookingWire) => void) => {
  const registry = use(RegistryContext)
  const [state, setState] = useState<BookingSaveState>("idle")
  const last = useRef<NewBooking>(null)
  const queued = useRef<NewBooking>(null)
  const isRunning = useRef(false)

  const attempt = (booking: NewBooking): Promise<OnboardingBookingWire | null> =>
    saveInTime(async () => {
      const result = await runWrite(registry, () => recordBookingMutation({ payload: payloadOf(booking) }))
      return result.ok ? result.value : null
    })

  const save = async (booking: NewBooking): Promise<void> => {
    queued.current = booking
    if (isRunning.current) return
    isRunning.current = true
    setState("recording")
    let saved: OnboardingBookingWire | null = null
    while (queued.current) {
      last.current = queued.current
      queued.current = null
      saved = await attempt(last.current)
    }
    isRunning.current = false
    setState(saved ? "idle" : "failed")
    if (!saved) return
    onSaved(saved)
    registry.refresh(bookingQuery)
  }

  return { state, save, retry: () => last.current && void save(last.current) }
}
