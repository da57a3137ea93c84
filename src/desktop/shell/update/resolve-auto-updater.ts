import { Effect } from "effect"
import type { UpdateService } from "../../platform/update-service.ts"

/** An app that can't update itself is still better than one that doesn't start. */
export const resolveAutoUpdater = (read: () => Promise<UpdateService>): Effect.Effect<UpdateService | undefined> =>
  Effect.catch(Effect.tryPromise({ try: read, catch: String }), (error) =>
    Effect.logError("Auto-updater unavailable — continuing without self-update").pipe(
      Effect.annotateLogs({ error }),
      Effect.as(undefined),
    ),
  )
