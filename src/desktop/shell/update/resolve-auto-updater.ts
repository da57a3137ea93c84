import { Effect } from "effect"
import type { UpdateService } from "../../platform/update-service.ts"

/** If the update service can't be loaded, the app still starts, without self-update. */
export const resolveAutoUpdater = (read: () => Promise<UpdateService>): Effect.Effect<UpdateService | undefined> =>
  Effect.catch(Effect.tryPromise({ try: read, catch: String }), (error) =>
    Effect.logError("Auto-updater unavailable — continuing without self-update").pipe(
      Effect.annotateLogs({ error }),
      Effect.as(undefined),
    ),
  )
