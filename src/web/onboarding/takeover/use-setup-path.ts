import { useAtomValue } from "@effect/atom-react"
import { Option } from "effect"
import { AsyncResult, Atom } from "effect/reactivity"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { SetupPath } from "#web/api/onboarding/booking.ts"
import { HumanLedOnboardingGroup } from "#web/api/onboarding/human-led-onboarding-group.ts"

/** The user's onboarding call, with the setup path that is kept beside it. */
export const bookingQuery = ApiClient.query(HumanLedOnboardingGroup, "getBooking", {})

type SetupPathState = SetupPath | "pending" | "failed" | null

/** A failed refresh keeps the answer, and a retry after a failure keeps the failure: no screen flickers. */
const setupPathAtom = Atom.map(bookingQuery, (result): SetupPathState => {
  const answer = Option.getOrNull(AsyncResult.value(result))
  if (answer) return answer.setupPath
  return AsyncResult.isInitial(result) ? "pending" : "failed"
})

const notAskedAtom = Atom.readable((): SetupPathState => null)

/** Requests the booking only when `enabled`. */
export const useSetupPath = (enabled: boolean) => {
  const { refresh } = useQuery(enabled ? bookingQuery : null)
  return { setupPath: useAtomValue(enabled ? setupPathAtom : notAskedAtom), retry: refresh }
}
