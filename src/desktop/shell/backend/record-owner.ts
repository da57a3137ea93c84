import { Context, Effect } from "effect"

/**
 * The user whose record a request carries. Somebody else may sign in while the request waits for a token; the backend
 * client then sends nothing. Null for requests of whoever is signed in.
 */
export const RecordOwner = Context.Reference<string | null>("orvo/desktop/RecordOwner", { defaultValue: () => null })

/** Makes every backend request of the task this user's. */
export const sendingAs = <A, E>(userId: string | null, task: Effect.Effect<A, E>): Effect.Effect<A, E> =>
  Effect.provideService(task, RecordOwner, userId)
