import { Deferred, Effect } from "effect"

/** A value that is set once, and that can be awaited or read without waiting. */
export interface OneShot<A extends object> {
  readonly await: Effect.Effect<A>
  /** Null while it is pending. */
  readonly peek: () => A | null
  /** Keeps the first value. Waiting tasks are resumed before this returns. */
  readonly settle: (value: A) => void
}

export const makeOneShot = <A extends object>(): OneShot<A> => {
  const deferred = Deferred.makeUnsafe<A>()
  let settled: A | null = null
  return {
    await: Deferred.await(deferred),
    peek: () => settled,
    settle: (value) => {
      settled ??= value
      Deferred.doneUnsafe(deferred, Effect.succeed(settled))
    },
  }
}
