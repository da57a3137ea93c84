import { Atom, type AtomRegistry } from "effect/reactivity"

/** The consumers that have taken the return. Null until a calendar's OAuth flow has finished on this page. */
const takenByAtom = Atom.keepAlive(Atom.make<ReadonlySet<string> | null>(null))

export const noteCalendarOAuthReturn = (registry: AtomRegistry.AtomRegistry): void =>
  registry.update(takenByAtom, (takenBy) => takenBy ?? new Set())

export const calendarOAuthReturnNoted = (registry: AtomRegistry.AtomRegistry): boolean =>
  registry.get(takenByAtom) !== null

/** True once for each consumer after a return was noted. */
export const takeCalendarOAuthReturn = (registry: AtomRegistry.AtomRegistry, consumer: string): boolean => {
  const takenBy = registry.get(takenByAtom)
  if (takenBy === null || takenBy.has(consumer)) return false
  registry.set(takenByAtom, new Set([...takenBy, consumer]))
  return true
}
