/*
 * Reads an automation's runs page by page from the API. Each automation gets one reader, holding
 * the atom of runs shown, a cached read that covers as many of them again, and a function for the
 * next page. The view has to keep `shownRuns` up to date, since its length decides how much a
 * reload asks for.
 */
import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { UNDER_AUTOMATIONS_KEYS, withReadTime } from "../client/automation-queries.ts"

export const RUN_PAGE_SIZE = 20
export const RUN_PAGE_MAX = 100

const makeAutomationRunsReader = (id: AutomationId) => {
  /** What the list has shown, also on an earlier visit. */
  const shownRuns = Atom.keepAlive(Atom.make<ReadonlyArray<AutomationRun>>([]))

  const requestRuns = (limit: number, cursor: string | undefined) =>
    ApiClient.call(AutomationsGroup, "listRuns", { path: { id }, urlParams: { limit, cursor } })

  // Follows the cursor until enough runs are read or none are left. With 120 shown it asks for
  // 100, then 20; with none shown, for 20. With 110 shown the second page is still 20, so the
  // result can be longer than what was shown.
  const readShownRuns = Effect.gen(function* () {
    const wanted = (yield* Atom.get(shownRuns)).length
    const runs: Array<AutomationRun> = []
    let nextCursor: string | undefined
    do {
      const limit = Math.min(RUN_PAGE_MAX, Math.max(RUN_PAGE_SIZE, wanted - runs.length))
      const page = yield* requestRuns(limit, nextCursor)
      runs.push(...page.runs)
      nextCursor = page.nextCursor
    } while (nextCursor !== undefined && runs.length < wanted)
    return withReadTime({ runs: runs as ReadonlyArray<AutomationRun>, ...(nextCursor && { nextCursor }) })
  })

  return {
    shownRuns,
    /** Reads as many runs as are shown, newest first, so that a reload never shortens the list. */
    read: cachedAtom(readShownRuns, { ...UNDER_AUTOMATIONS_KEYS, timeToLive: "Infinity" }),
    next: (cursor: string) => runInSession(requestRuns(RUN_PAGE_SIZE, cursor)).then(withReadTime),
  }
}

/** Only the atoms are kept here: their values live in the user's registry. */
const readers = new Map<AutomationId, ReturnType<typeof makeAutomationRunsReader>>()

/**
 * The same id has to give the same reader, or each render would bring new atoms and lose the
 * cached runs.
 */
export const automationRunsReader = (id: AutomationId) => {
  if (!readers.has(id)) readers.set(id, makeAutomationRunsReader(id))
  return readers.get(id)!
}
