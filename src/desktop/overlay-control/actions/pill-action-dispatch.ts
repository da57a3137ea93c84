import { Effect } from "effect"
import { CaptureError } from "#contract/capture/capture-errors.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { Schedule } from "../../common/timers.ts"

const PILL_ACTION_PENDING_CEILING_MS = 5000

export type PillTransition = "pause" | "resume"

export interface PillActionEffects {
  readonly setPillActionPending: (action: PillTransition | null) => void
  readonly notifyPillActionFailed: (action: PillTransition) => void
  readonly scheduleTimeout: Schedule
  readonly runFork: RunFork
}

const isAlreadyPaused = (error: unknown): boolean => error instanceof CaptureError && error.reason === "already_paused"

/** Pauses or resumes while the pill shows a pending label, which ends with the operation or after a time limit. */
export const dispatchPillAction = (
  action: PillTransition,
  operation: Effect.Effect<unknown, unknown>,
  effects: PillActionEffects,
): void => {
  let finished = false
  /** Ends the pending label. Returns false if it had already ended. */
  const finish = (): boolean => {
    if (finished) return false
    finished = true
    cancelCeiling()
    effects.setPillActionPending(null)
    return true
  }

  effects.setPillActionPending(action)
  const cancelCeiling = effects.scheduleTimeout(() => {
    finish()
    const warning = Effect.logWarning("overlay pill action pending ceiling reached — clearing stuck label")
    effects.runFork(Effect.annotateLogs(warning, { action }))
  }, PILL_ACTION_PENDING_CEILING_MS)

  const reportFailure = Effect.fnUntraced(function* (error: unknown) {
    yield* Effect.logError("overlay pill action failed").pipe(Effect.annotateLogs({ action, error }))
    const userGotTheirWish = action === "pause" && isAlreadyPaused(error)
    if (finish() && !userGotTheirWish) effects.notifyPillActionFailed(action)
  })
  effects.runFork(Effect.matchEffect(operation, { onSuccess: () => Effect.sync(finish), onFailure: reportFailure }))
}
