import { Effect, Option } from "effect"

const SAVE_TIMEOUT_MS = 15_000

/** Waits for a save, but no longer than a user would; then null. A save that is still on its way isn't aborted. */
export const saveInTime = async <A>(save: () => Promise<A>): Promise<A | null> =>
  Option.getOrNull(await Effect.runPromise(Effect.timeoutOption(Effect.promise(save), SAVE_TIMEOUT_MS)))
