import { useAtomValue } from "@effect/atom-react"
import { useLocation, useRouter } from "@tanstack/react-router"
import { Atom } from "effect/reactivity"
import { useEffect, useState } from "react"

/** By name and history entry. */
const statesAtom = Atom.keepAlive(Atom.make(() => new Map<string, unknown>()))

/** `useState` for how a list is shown, such as its search: whoever opens a wrong item goes Back to the same list. */
export const useHistoryState = <A>(name: string, initial: A) => {
  const states = useAtomValue(statesAtom)
  const { history } = useRouter()
  const entry = useLocation({ select: ({ state }) => state.__TSR_key })
  const key = `${name} ${entry}`
  const [value, setValue] = useState(() => (states.has(key) ? (states.get(key) as A) : initial))
  useEffect(() => {
    states.set(key, value)
    return () => {
      // A dialog that closes starts over the next time: only what is left by a navigation can be returned to.
      if (history.location.state.__TSR_key === entry) states.delete(key)
    }
  }, [states, history, entry, key, value])
  return [value, setValue] as const
}
