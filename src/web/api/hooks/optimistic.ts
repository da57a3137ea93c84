import { Equal } from "effect"
import { AsyncResult, Atom, type AtomRegistry } from "effect/reactivity"
import { perQuery } from "./per-query.ts"
import { repeatedFailureOf } from "./polling.ts"
import { type Query, type Read, toRead } from "./read.ts"

/**
 * Shows the effect of a write before the backend has responded. Returns the function to call with the outcome. A write
 * whose answer was lost isn't known to be saved, but may be.
 */
export type Optimistic = (registry: AtomRegistry.AtomRegistry) => (isSaved: boolean, mayBeSaved?: boolean) => void

interface Patch {
  readonly apply: (data: unknown) => unknown
  isSaved: boolean
}

/** The patch of a successful write stays until a reload contains it, so that the old value doesn't flash back. */
const patchesOf = perQuery((query) => {
  const patches: Atom.Writable<ReadonlyArray<Patch>> = Atom.writable(
    (get) => {
      get.subscribe(query, (result) => {
        const held = get.registry.get(patches)
        if (!AsyncResult.isSuccess(result) || result.waiting || !held.some(({ isSaved }) => isSaved)) return
        get.setSelf(held.filter(({ isSaved }) => !isSaved))
      })
      return [] as ReadonlyArray<Patch>
    },
    (context, next: ReadonlyArray<Patch>) => context.setSelf(next),
  )
  return patches
})

const shownOf = perQuery((query) =>
  Atom.make((get): Read<unknown> => {
    const result = get(query)
    const repeatedFailure = get(repeatedFailureOf(query))
    const isRepeated = AsyncResult.isFailure(result) && result.cause === repeatedFailure
    const read = toRead(isRepeated ? AsyncResult.failure(result.cause, { ...result, waiting: false }) : result)
    return { ...read, data: get(patchesOf(query)).reduce((data, { apply }) => apply(data), read.data) }
  }),
)

/** A query's state as the screens show it, with the optimistic changes applied. */
export const shownRead = <A, E>(query: Query<A, E>) => shownOf(query) as Atom.Atom<Read<A, E>>

const quietOf = perQuery((query) =>
  Atom.map(shownOf(query), (read) => ({ ...read, isRefreshing: false })).pipe(Atom.withEquality(Equal.equals)),
)

/** The same, but it only changes when the screens have something new to show. */
export const quietRead = <A, E>(query: Query<A, E>) => quietOf(query) as Atom.Atom<Read<A, E>>

const patching =
  (query: Query<unknown>, apply: Patch["apply"]): Optimistic =>
  (registry) => {
    const patches = patchesOf(query)
    const patch: Patch = { apply, isSaved: false }
    const unmount = registry.mount(patches)
    registry.update(patches, (held) => [...held, patch])
    return (isSaved, mayBeSaved = isSaved) => {
      patch.isSaved = isSaved
      if (!isSaved) registry.update(patches, (held) => held.filter((other) => other !== patch))
      if (mayBeSaved) registry.refresh(query)
      unmount()
    }
  }

/** Every `useQuery` of the query shows this value, also before its first load. A saved write refreshes the query. */
export const optimisticValue = <A>(query: Query<A>, value: NoInfer<A>): Optimistic => patching(query, () => value)

/**
 * Like `optimisticValue`, for a change to the data. It is applied again to each response that arrives meanwhile, which
 * may already contain it: set a field rather than toggle it.
 */
export const optimisticChange = <A>(query: Query<A>, change: (data: A) => NoInfer<A>): Optimistic =>
  patching(query, (data) => (data === undefined ? data : change(data as A)))
