import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { clockAtom } from "#web/api/hooks/use-clock.ts"

const midnightAtom = Atom.map(clockAtom, (now) => new Date(now).setHours(0, 0, 0, 0))

/** The start of the current day. */
export const useMidnightClock = (): Date => new Date(useAtomValue(midnightAtom))
