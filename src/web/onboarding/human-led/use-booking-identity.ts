import { useState } from "react"
import { useCurrentUser } from "#web/account/current-user.ts"
import { useUserProfile } from "#web/account/user-profile.ts"
import type { BookingIdentity } from "./scheduler-settings.ts"

/** Everything after the first space is the last name. */
const namesOf = (displayName: string) => {
  const [firstName = "", ...rest] = displayName.trim().split(" ")
  return { firstName, lastName: rest.join(" ") }
}

/** Who the call is booked for; null until it is known. Later changes would reload the scheduler under the user's hands. */
export const useBookingIdentity = (): BookingIdentity | null => {
  const user = useCurrentUser()
  const { isLoading, profile } = useUserProfile()
  const [identity, setIdentity] = useState<BookingIdentity | null>(null)
  if (identity === null && user && !isLoading) {
    setIdentity({ ...namesOf(profile?.displayName ?? ""), email: user.email })
  }
  return identity
}
