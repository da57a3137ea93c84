import { RegistryContext } from "@effect/atom-react"
import { use, useMemo } from "react"
import { type ActionOutcome, OUTCOME_SUCCESS, outcomeFailure } from "#web/account/action-outcome.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import type { PolicySection } from "#web/api/connectors/data-source-tools.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import type { ToolPolicy } from "#web/api/connectors/tool-policy.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { DATA_SOURCE_CONNECTIONS_KEYS } from "../data-sources/data-source-status.ts"
import { useDataSourceEvents } from "../data-sources/use-data-source-events.ts"
import { groupToolsBySection } from "./permission-rules.ts"

/** Not cached past its last reader: a policy can also be changed from a thread, or on another device. */
export const dataSourceToolsQuery = (provider: string) =>
  ApiClient.query(DataSourcesGroup, "getDataSourceTools", { path: { provider } })

const putToolPolicy = ApiClient.mutation(DataSourcesGroup, "setToolPolicy")
const putSectionPolicy = ApiClient.mutation(DataSourcesGroup, "setSectionPolicy")

type PolicyChange = { readonly policy: ToolPolicy } & (
  | { readonly toolName: string }
  | { readonly section: PolicySection }
)

/** A connected provider's tools with the user's policy for each. A change is pending until the tools were read again. */
export const useDataSourceTools = (provider: string, enabled = true) => {
  const registry = use(RegistryContext)
  const { data, error, isLoading, isRefreshing, refresh } = useQuery(enabled ? dataSourceToolsQuery(provider) : null)
  useDataSourceEvents(refresh, enabled)

  const { pending, run } = useWrite(
    async ({ policy, ...target }: PolicyChange) => {
      const payload = { policy }
      try {
        if ("section" in target) await putSectionPolicy({ path: { provider, ...target }, payload })
        else await putToolPolicy({ path: { provider, ...target }, payload })
      } finally {
        await reloadQuery(registry, dataSourceToolsQuery(provider)) // Also when only the answer was lost.
      }
    },
    { key: `tool-policy:${provider}` },
  )
  const change = async (policyChange: PolicyChange, failure: string): Promise<ActionOutcome> => {
    const result = await run(policyChange)
    if (result.ok) return OUTCOME_SUCCESS
    // It has ended since its status was read.
    if (errorTagOf(result.error) === "NotConnected") invalidateKeys(DATA_SOURCE_CONNECTIONS_KEYS)
    return outcomeFailure(failure)
  }

  return {
    isInitialLoading: isLoading,
    isUnavailable: error !== null && !isRefreshing,
    tools: useMemo(() => groupToolsBySection(data?.tools ?? []), [data]),
    leftOutTools: data?.leftOutTools ?? [],
    pendingTools: pending.flatMap((each) => ("toolName" in each ? [each.toolName] : [])),
    pendingSections: pending.flatMap((each) => ("section" in each ? [each.section] : [])),
    refresh,
    setToolPolicy: (toolName: string, policy: ToolPolicy) =>
      change({ toolName, policy }, "Unable to update this tool's permission. Please try again."),
    setSectionPolicy: (section: PolicySection, policy: ToolPolicy) =>
      change({ section, policy }, "Unable to update this section's permissions. Please try again."),
  }
}
