import { Context } from "effect"

/**
 * The user whose record a request carries. Somebody else may sign in while the request waits for a token; the backend
 * client then sends nothing. Null for requests of whoever is signed in.
 */
export const RecordOwner = Context.Reference<string | null>("orvo/desktop/RecordOwner", { defaultValue: () => null })
