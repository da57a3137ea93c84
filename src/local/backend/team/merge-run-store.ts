import { randomUUID } from "node:crypto"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { MergeRunStatus } from "#web/api/team/membership.ts"
import type { StoreDeps } from "../events.ts"

export interface MergeStep {
  /** The state that is reported while this step is pending. */
  readonly name: string
  readonly run: () => void
}

export interface MergeRun {
  readonly id: string
  readonly userId: UserId
  readonly organizationId: OrganizationId
  readonly stepsLeft: Array<MergeStep>
  isStuck: boolean
  lastFailureReason: string | null
}

export const isRunning = ({ stepsLeft }: MergeRun): boolean => stepsLeft.length > 0

const progressOf = ({ isStuck, stepsLeft }: MergeRun): MergeRunStatus["progress"] => {
  if (stepsLeft.length === 0) return "finished"
  if (isStuck) return "stuck"
  return stepsLeft.length === 1 ? "content_moved" : "content_moving"
}

export const mergeRunStatusOf = (run: MergeRun): MergeRunStatus => ({
  mergeRunId: run.id,
  status: isRunning(run) ? "running" : "completed",
  state: run.stepsLeft[0]?.name ?? "completed",
  lastFailureReason: run.lastFailureReason,
  progress: progressOf(run),
})

/** Stores merge runs and executes their steps one by one. If a step throws, the run is stuck until it is resumed. */
export const makeMergeRunStore = ({ after }: StoreDeps) => {
  const runs: Array<MergeRun> = []
  const timers = new Map<MergeRun, () => void>()
  /** For tests: the duration of a step, and an error with which the next step fails. */
  const controls = { stepMs: 2000, nextFailure: null as string | null }

  const schedule = (run: MergeRun): void => {
    timers.get(run)?.()
    if (!isRunning(run) || run.isStuck) return void timers.delete(run)
    const cancel = after(controls.stepMs, () => advance(run))
    timers.set(run, cancel)
  }

  const advance = (run: MergeRun): void => {
    const failure = controls.nextFailure
    controls.nextFailure = null
    try {
      if (failure !== null) throw new Error(failure)
      run.stepsLeft[0]?.run()
      run.stepsLeft.shift()
    } catch (error) {
      Object.assign(run, { isStuck: true, lastFailureReason: error instanceof Error ? error.message : String(error) })
    }
    schedule(run)
  }

  return {
    /** Oldest first. */
    all: runs,
    controls,
    advance,
    isInFlightFor: (userId: UserId): boolean => runs.some((run) => run.userId === userId && isRunning(run)),

    /** Before the last step, all content has been moved. A run without steps is finished immediately. */
    start: (userId: UserId, organizationId: OrganizationId, steps: ReadonlyArray<MergeStep>): MergeRun => {
      const about = { id: randomUUID(), userId, organizationId }
      const run: MergeRun = { ...about, stepsLeft: [...steps], isStuck: false, lastFailureReason: null }
      runs.push(run)
      schedule(run)
      return run
    },

    resume: (run: MergeRun): void => {
      if (!run.isStuck) return
      run.isStuck = false
      schedule(run)
    },
  }
}
