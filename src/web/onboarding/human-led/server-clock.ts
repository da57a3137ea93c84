import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useCallback } from "react"
import { toRead } from "#web/api/hooks/read.ts"
import { serverClockOffset } from "#web/api/onboarding/booking-clock.ts"
import { bookingQuery } from "../takeover/use-setup-path.ts"

const serverNowAtom = Atom.map(bookingQuery, (result) => toRead(result).data?.serverNow ?? null)

/** Computed when an answer arrives, and kept alive: computed again later, it would be off by the time since then. */
const offsetAtom = Atom.keepAlive(
  Atom.map(serverNowAtom, (serverNow) => (serverNow === null ? 0 : serverClockOffset(serverNow, Date.now()))),
)

/** Gives the backend's time, which counts for the onboarding call however wrong this machine's clock is. */
export const useServerNow = (): (() => number) => {
  const offset = useAtomValue(offsetAtom)
  return useCallback(() => Date.now() + offset, [offset])
}
