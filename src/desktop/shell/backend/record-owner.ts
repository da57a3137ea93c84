import { Context, Effect } from "effect"

/**
 * The user whose record a request carries. If another user signs in while the request waits for a token, the backend
 * client doesn't send it. Null for requests that belong to whoever is signed in.
 */
export const RecordOwner = Context.Reference<string | null>("orvo/desktop/RecordOwner", { defaultValue: () => null })

/** Runs a task whose backend requests all belong to this user. */
export const sendingAs = <A, E>(userId: string | null, task: Effect.Effect<A, E>): Effect.Effect<A, E> =>
  Effect.provideService(task, RecordOwner, userId)
