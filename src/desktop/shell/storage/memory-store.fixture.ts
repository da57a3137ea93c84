import { Effect, Option } from "effect"
import type { FileSystemError } from "../../platform/file-system.ts"
import type { JsonFileStore } from "./json-file-store.ts"

export interface MemoryStore<A, E> extends JsonFileStore<A, E> {
  /** What the file would hold; undefined while there is none. */
  value: A | undefined
  /** Makes every read and write fail with the error, until it is called with undefined. */
  readonly failWith: (error: E | undefined) => void
}

/** A store in memory. For an array store, `A` is the list. */
export const makeMemoryStore = <A, E = FileSystemError>(initial?: A): MemoryStore<A, E> => {
  let failure: E | undefined
  const unlessFailing = <T>(action: () => T): Effect.Effect<T, E> =>
    Effect.suspend(() => (failure === undefined ? Effect.sync(action) : Effect.fail(failure)))
  const store: MemoryStore<A, E> = {
    value: initial,
    failWith: (error) => void (failure = error),
    read: unlessFailing(() => Option.fromUndefinedOr(store.value)),
    write: (record) => unlessFailing(() => void (store.value = structuredClone(record))),
  }
  return store
}
