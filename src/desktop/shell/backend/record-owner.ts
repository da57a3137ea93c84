import { Context, Effect } from "effect"

/**
 * The user whose record a request carries, if that may not be the user who is signed in when the request is created. The
 * backend client sends it only with that user's token. Null for requests that belong to their creator.
 */
export const RecordOwner = Context.Reference<string | null>("orvo/desktop/RecordOwner", { defaultValue: () => null })

/** Runs a task whose backend requests all belong to this user. */
export const sendingAs = <A, E>(userId: string | null, task: Effect.Effect<A, E>): Effect.Effect<A, E> =>
  Effect.provideService(task, RecordOwner, userId)
