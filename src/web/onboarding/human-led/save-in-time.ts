import { Effect } from "effect"

const SAVE_TIMEOUT_MS = 15_000

/** Waits for a save, but no longer than a user would. A save that is still on its way isn't aborted. */
export const saveInTime = async (save: () => Promise<void>): Promise<void> => {
  await Effect.runPromise(Effect.timeoutOption(Effect.promise(save), SAVE_TIMEOUT_MS))
}
