import { useMemo } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import type { ToolPolicy } from "#web/api/connectors/tool-policy.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useDataSourceEvents } from "./use-data-source-events.ts"

/** Not cached past its last reader: nobody listens for changes then. */
export const dataSourcePoliciesAtom = (provider: string) =>
  ApiClient.query(DataSourcesGroup, "getDataSourceEffectivePolicies", { path: { provider } })

/** The policy that applies to each tool of a connected provider, kept current by the events stream. */
export const useDataSourcePolicies = (provider: string, enabled = true) => {
  const { data, error, isLoading, refresh } = useQuery(enabled ? dataSourcePoliciesAtom(provider) : null)
  useDataSourceEvents(refresh, enabled)
  const effectiveByTool: ReadonlyMap<string, ToolPolicy> = useMemo(
    () => new Map(data?.tools.map(({ effectivePolicy, name }) => [name, effectivePolicy])),
    [data],
  )
  return { effectiveByTool, isLoading, error, refresh }
}
