import { Effect } from "effect"
import { AutomationsRunInProgress, AutomationsSubjectNeeded } from "#web/api/automations/automation-errors.ts"
import type { RunListQuery } from "#web/api/automations/automation-requests.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { callersOwn } from "../../ownership.ts"
import { cursorPage } from "../../pages.ts"
import { serve } from "../../serving.ts"
import type { StoredAutomation, StoredRun } from "../automation-store.ts"
import { retryRun, startRun } from "../runs/run-attempt.ts"
import { subjectsOf } from "../subjects.ts"
import { ownAutomation, ownRun } from "./own-automations.ts"

const runPage = (runs: ReadonlyArray<StoredRun>, { cursor, limit }: RunListQuery) => {
  const { items, nextCursor } = cursorPage(runs, { cursor, limit: String(limit) })
  return { runs: items, ...(nextCursor && { nextCursor }) }
}

export const runHandlers = serve(AutomationsGroup, ({ world }) => {
  const { automations } = world
  const requireIdle = (automation: StoredAutomation) =>
    automations.runsOf(automation).every(({ endedAt }) => endedAt) ? Effect.void : new AutomationsRunInProgress()

  return {
    listRunsForUser: ({ query }) => Effect.map(callersOwn(automations.runs), (own) => runPage(own, query)),
    listRuns: ({ params, query }) =>
      Effect.map(ownAutomation(world, params.id), (automation) => runPage(automations.runsOf(automation), query)),
    getRun: ({ params }) => Effect.map(ownRun(world, params.runId), ({ run }) => run),

    runNow: Effect.fnUntraced(function* ({ params, payload }) {
      const automation = yield* ownAutomation(world, params.id)
      const subject = subjectsOf(world, automation).find(({ meeting }) => meeting.id === payload.reference)
      if (!subject) return yield* new AutomationsSubjectNeeded()
      yield* requireIdle(automation)
      return startRun(world, automation, subject, "manual")
    }),

    rerun: Effect.fnUntraced(function* ({ params }) {
      const { automation, run } = yield* ownRun(world, params.runId)
      // The click may come from a window that hasn't yet been told about a successful retry.
      if (run.outcome === "succeeded") return run
      yield* requireIdle(automation)
      retryRun(world, automation, run)
      return run
    }),

    markRunOpened: ({ params }) =>
      Effect.map(ownRun(world, params.runId), ({ automation, run }) => {
        run.openedAt = new Date(world.now())
        automations.markOpened(automation)
      }),
    markRunSeen: ({ params }) =>
      Effect.map(ownRun(world, params.runId), ({ run }) => void (run.seenAt ??= new Date(world.now()))),
  }
})
