import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"

const midnightClockAtom = Atom.make((get) => {
  const now = new Date()
  const timer = setTimeout(() => get.refreshSelf(), new Date(now).setHours(24, 0, 0, 0) - now.getTime())
  get.addFinalizer(() => clearTimeout(timer))
  return now
})

/** A time of the current day, renewed at local midnight. */
export const useMidnightClock = (): Date => useAtomValue(midnightClockAtom)
