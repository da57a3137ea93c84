import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import type { RunId } from "#web/api/automations/automation-ids.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import type { QueryState } from "#web/api/hooks/use-query.ts"

export const AUTOMATIONS_KEYS = ["automations"] as const

/** For a query that every automation write refreshes, and for those writes. */
export const UNDER_AUTOMATIONS_KEYS = { reactivityKeys: AUTOMATIONS_KEYS }

/** `readAt` tells which live run endings an answer already contains. */
export const withReadTime = <A extends object>(answer: A) => ({ ...answer, readAt: Date.now() })

export const automationSummariesAtom = cachedAtom(
  Effect.map(ApiClient.call(AutomationsGroup, "listAutomations"), (summaries) => withReadTime({ summaries })),
  UNDER_AUTOMATIONS_KEYS,
)

export const automationRunAtom = Atom.family((runId: RunId) =>
  cachedAtom(
    Effect.map(ApiClient.call(AutomationsGroup, "getRun", { path: { runId } }), (run) => withReadTime({ run })),
    UNDER_AUTOMATIONS_KEYS,
  ),
)

/** What every automation read tells besides its data. */
export const readStatus = ({ error, isLoading, isRefreshing, refresh }: QueryState<unknown>) => ({
  isLoading,
  isRefreshing,
  failed: error !== null,
  retry: refresh,
})
