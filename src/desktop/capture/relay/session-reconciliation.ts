import { Effect, Option } from "effect"
import { logInfo, type WarningLogger } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { JsonArrayStore } from "../../shell/storage/json-array-store.ts"
import type { ActiveSessionMarker } from "../../shell/storage/persisted-entries.ts"

export interface SessionReconciliationDeps {
  readonly store: JsonArrayStore<ActiveSessionMarker>
  readonly currentUserId: () => string | null
  readonly log: WarningLogger
  readonly runFork: RunFork
}

export interface SessionReconciliation {
  /** `userId` is the session's owner, by default the signed-in user. The owner may have signed out meanwhile. */
  readonly markActive: (sessionId: string, userId?: string | null) => void
  readonly clearActive: (sessionId: string) => void
  readonly reconcile: (onStale: (sessionId: string, userId?: string) => void) => Effect.Effect<void>
}

/** Keeps on disk which backend session is being recorded, so that the next launch can end it if this one cannot. */
export const makeSessionReconciliation = ({
  currentUserId,
  log,
  runFork,
  store,
}: SessionReconciliationDeps): SessionReconciliation => {
  let current: ActiveSessionMarker | null = null
  /**
   * Queues the end of a session whose user hasn't signed in again. Must run before a new session overwrites its marker,
   * because the file holds only one.
   */
  let handOverDeferred: (() => void) | undefined

  const keep = (marker: ActiveSessionMarker | null): Effect.Effect<void> => {
    current = marker
    return Effect.catch(store.write(marker === null ? [] : [marker]), (error) =>
      Effect.sync(() => log("session marker persist failed (disk error)", error)),
    )
  }

  const readMarker = Effect.match(store.read, {
    onSuccess: (markers) => Option.getOrUndefined(markers)?.[0],
    onFailure: (error) => void log("session marker read failed; treating as absent", error),
  })

  // Stores work synchronously, so the file has been written when `runFork` returns.
  return {
    markActive: (sessionId, owner) => {
      handOverDeferred?.()
      handOverDeferred = undefined
      const userId = owner ?? currentUserId()
      runFork(keep({ sessionId, ...(userId === null ? {} : { userId }) }))
    },
    clearActive: (sessionId) => {
      if (current?.sessionId === sessionId) runFork(keep(null))
    },
    reconcile: Effect.fnUntraced(function* (onStale) {
      const marker = yield* readMarker
      if (marker === undefined) return
      current = marker
      const { sessionId, userId } = marker
      if (userId !== undefined && userId !== currentUserId()) {
        handOverDeferred = () => onStale(sessionId, userId)
        return yield* logInfo("app-relaunch session marker deferred — signed-in account does not match", { sessionId })
      }
      onStale(sessionId)
      yield* keep(null)
    }),
  }
}
