import { Effect } from "effect"
import { bookingEndsAt } from "#web/api/onboarding/booking-clock.ts"
import { InvalidBookingWindow, type RecordBookingInput } from "#web/api/onboarding/booking.ts"
import { HumanLedOnboardingGroup } from "#web/api/onboarding/human-led-onboarding-group.ts"
import { normalizeEmail } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import { isoTime } from "../time.ts"
import { cancelUrlOf } from "./scheduler-service.ts"

const isAcceptable = ({ endsAt, startsAt }: RecordBookingInput, now: number): boolean =>
  !Number.isNaN(Date.parse(startsAt)) && endsAt === bookingEndsAt(startsAt) && Date.parse(endsAt) > now

export const humanLedHandlers = serve(HumanLedOnboardingGroup, ({ loopbackTlsOrigin, world }) => ({
  getBooking: () =>
    Effect.map(world.people.caller, ({ id }) => {
      const { booking, setupPath } = world.onboarding.of(id)
      return { booking, setupPath, serverNow: isoTime(world.now()) }
    }),

  recordBooking: Effect.fnUntraced(function* ({ payload }) {
    if (!isAcceptable(payload, world.now())) {
      return yield* new InvalidBookingWindow({ message: "An onboarding call can't take place at this time." })
    }
    const { email, id } = yield* world.people.caller
    // The scheduling service stores appointments by the guest's e-mail address, with their cancellation links.
    const appointment = world.onboarding.appointments.findLast(
      (each) => each.email === normalizeEmail(email) && each.startsAt === Date.parse(payload.startsAt),
    )
    const booking = { ...payload, cancelUrl: appointment ? cancelUrlOf(loopbackTlsOrigin, appointment) : "" }
    world.onboarding.change(id, { booking })
    return booking
  }),

  setSetupPath: ({ payload: { setupPath } }) =>
    Effect.map(world.people.caller, ({ id }) => {
      world.onboarding.change(id, { setupPath })
      return { setupPath }
    }),
}))
