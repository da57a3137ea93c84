import { Atom } from "effect/reactivity"

/** An open rail stays open for the next thread, also when that one has to load and no thread is shown meanwhile. */
export const railOpenAtom = Atom.make(false).pipe(Atom.setIdleTTL("10 seconds"))
