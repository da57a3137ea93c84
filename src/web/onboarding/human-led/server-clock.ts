import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useCallback } from "react"
import { toRead } from "#web/api/hooks/read.ts"
import { serverClockOffset } from "#web/api/onboarding/booking-clock.ts"
import { bookingQuery } from "../takeover/use-setup-path.ts"

const serverNowAtom = Atom.map(bookingQuery, (result) => toRead(result).data?.serverNow ?? null)

/** Learned once from each answer, at its arrival: kept alive, so that a later view doesn't learn it too late. */
const offsetAtom = Atom.keepAlive(
  Atom.map(serverNowAtom, (serverNow) => (serverNow === null ? 0 : serverClockOffset(serverNow, Date.now()))),
)

/** Gives the backend's time, which counts for the onboarding call however wrong this machine's clock is. */
export const useServerNow = (): (() => number) => {
  const offset = useAtomValue(offsetAtom)
  return useCallback(() => Date.now() + offset, [offset])
}
