import { Atom } from "effect/reactivity"
import { perQuery } from "./per-query.ts"
import { rereadQuietly } from "./polling.ts"

/** Raise it when the backend may be reached again after an outage. */
export const reconnectsAtom = Atom.keepAlive(Atom.make(0))

/** Mount it for a query that an outage has left without data, to read it again after the outage. */
export const rereadAfterOutage = perQuery((query) =>
  Atom.make((get) => {
    const reread = () => rereadQuietly(get, query)
    get.subscribe(reconnectsAtom, reread)
    window.addEventListener("online", reread)
    get.addFinalizer(() => window.removeEventListener("online", reread))
  }),
)
