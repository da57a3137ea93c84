import { Cause, Effect, Option } from "effect"
import { AsyncResult, type Atom, AtomRegistry } from "effect/reactivity"

/** Made by `ApiClient.query`, or by `cachedAtom` for several calls combined. */
export type Query<A, E = unknown> = Atom.Atom<AsyncResult.AsyncResult<A, E>>

export interface Read<A, E = unknown> {
  /** The last good value, kept while a refresh runs and after one has failed. Undefined before the first. */
  readonly data: A | undefined
  /** A request is running and there is no data to show yet. */
  readonly isLoading: boolean
  /** A request is running behind the data. */
  readonly isRefreshing: boolean
  /** Why the last request failed. Null while `isLoading`, so that a retry shows as loading. */
  readonly error: E | null
}

export const NOT_READ: Read<never, never> = { data: undefined, isLoading: false, isRefreshing: false, error: null }

/** The state of a query, for use inside an atom. Components call `useQuery`. */
export const toRead = <A, E>(result: AsyncResult.AsyncResult<A, E>): Read<A, E> => {
  const value = AsyncResult.value(result)
  const isRunning = AsyncResult.isInitial(result) || result.waiting
  const isLoading = isRunning && Option.isNone(value)
  return {
    data: Option.getOrUndefined(value),
    isLoading,
    isRefreshing: isRunning && !isLoading,
    error: AsyncResult.isFailure(result) && !isLoading ? (Cause.squash(result.cause) as E) : null,
  }
}

/** For use inside a query that is reloading: its own last good value. */
export const heldData = <A>(get: Atom.AtomContext): A | undefined =>
  Option.getOrUndefined(Option.flatMap(get.self<AsyncResult.AsyncResult<A>>(), AsyncResult.value))

/** Reloads a query and resolves with its outcome, for flows that continue with the new value. Never rejects. */
export const reloadQuery = async <A, E>(
  registry: AtomRegistry.AtomRegistry,
  query: Query<A, E>,
): Promise<Read<A, E>> => {
  // Inside the effect, because a registry that was disposed at sign-out throws.
  const settled = Effect.andThen(
    Effect.sync(() => registry.refresh(query)),
    AtomRegistry.getResult(registry, query, { suspendOnWaiting: true }),
  )
  return toRead(AsyncResult.fromExit(await Effect.runPromiseExit(settled)))
}
