import type { Query } from "./read.ts"

/** One companion (an atom, a map of atoms) for each query, by identity, for as long as the query exists. */
export const perQuery = <Companion>(make: (query: Query<unknown>) => Companion) => {
  const companions = new WeakMap<Query<unknown>, Companion>()
  return (query: Query<unknown>): Companion => {
    if (!companions.has(query)) companions.set(query, make(query))
    return companions.get(query)!
  }
}
