/*
 * Keeps two kinds of onboarding data in memory: each user's progress and the appointments made at
 * the scheduler. Progress is keyed by user id, while an appointment knows only an email address,
 * and nothing here links the two. Both live in the closure of one store, so each new store starts
 * empty.
 */
import { randomUUID } from "node:crypto"
import type { UserId } from "#contract/common/identifiers.ts"
import type { OnboardingBookingWire, SetupPath } from "#web/api/onboarding/booking.ts"
import type { PainPoint } from "#web/api/onboarding/onboarding.ts"
import { normalizeEmail } from "../people/people-store.ts"

export interface FirstRun {
  readonly painPoints: ReadonlyArray<PainPoint>
  /** The host name of the company's website. Null until the research about it has started. */
  readonly website: string | null
  readonly booking: OnboardingBookingWire | null
  readonly setupPath: SetupPath | null
}

const NOTHING_YET: FirstRun = { painPoints: [], website: null, booking: null, setupPath: null }

/** An appointment at the scheduling service. Orvo learns of it only through the page that embeds the scheduler. */
export interface Appointment {
  readonly cancelId: string
  readonly email: string
  readonly startsAt: number
}

export const makeOnboardingStore = () => {
  const byUser = new Map<UserId, FirstRun>()
  const appointments: Array<Appointment> = []
  const of = (userId: UserId): FirstRun => byUser.get(userId) ?? NOTHING_YET
  return {
    of,
    // Lays the given fields over the stored ones, or over NOTHING_YET for a new user, and stores
    // the result as a new object. A FirstRun that was read earlier therefore keeps its old values.
    change: (userId: UserId, change: Partial<FirstRun>): void => void byUser.set(userId, { ...of(userId), ...change }),
    forget: (userId: UserId): void => void byUser.delete(userId),

    appointments: appointments as ReadonlyArray<Appointment>,
    makeAppointment: (email: string, startsAt: number): void =>
      void appointments.push({ cancelId: randomUUID(), email: normalizeEmail(email), startsAt }),
    cancelAppointment: (cancelId: string): boolean => {
      const place = appointments.findIndex((appointment) => appointment.cancelId === cancelId)
      if (place === -1) return false
      // Edits the array in place because `appointments` hands out this same array. Replacing it
      // would leave readers with the old list.
      appointments.splice(place, 1)
      return true
    },
  }
}
