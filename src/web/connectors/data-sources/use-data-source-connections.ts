import { RegistryContext } from "@effect/atom-react"
import { use, useEffect, useMemo } from "react"
import { useQuery } from "#web/api/hooks/use-query.ts"
import {
  claimDataSourceCompletion,
  completedDataSourceProviders,
  DATA_SOURCE_STATUS_CONSUMER,
} from "./completion-marks.ts"
import { makeConnectionActions } from "./connection-actions.ts"
import {
  type DataSourceStatus,
  dataSourceStatusAtom,
  DISCONNECTED_DATA_SOURCE_STATUS,
  toDataSourceStatus,
} from "./data-source-status.ts"
import { makeOrganizationActions } from "./organization-actions.ts"
import { getReturnPath } from "./stored-flow.ts"
import { useVerification } from "./use-verification.ts"

/** The status of every data source and all that changes it. No action rejects, and each keeps its identity. */
export const useDataSourceConnections = ({ verifyOnMount = false }: { readonly verifyOnMount?: boolean } = {}) => {
  const registry = use(RegistryContext)
  const { data, error, isLoading, isRefreshing, refresh } = useQuery(dataSourceStatusAtom)
  const { dropOutcome, isVerifying, outcomeOf } = useVerification(verifyOnMount)

  // The first view that mounts after a completion reads the statuses again, for all views.
  useEffect(() => {
    const claimed = completedDataSourceProviders().filter((provider) =>
      claimDataSourceCompletion(DATA_SOURCE_STATUS_CONSUMER, provider),
    )
    if (claimed.length > 0) refresh()
  }, [refresh])

  const statusByProvider = useMemo(() => {
    const statuses = new Map(
      data?.providers.map((status) => [status.provider, toDataSourceStatus(status, outcomeOf(status.provider))]),
    )
    return (provider: string): DataSourceStatus => statuses.get(provider) ?? DISCONNECTED_DATA_SOURCE_STATUS
  }, [data, outcomeOf])

  const actions = useMemo(
    () => ({ ...makeConnectionActions(registry, dropOutcome), ...makeOrganizationActions(registry) }),
    [registry, dropOutcome],
  )

  return {
    ...actions,
    getReturnPath,
    refresh,
    statusByProvider,
    isVerifying,
    isInitialLoading: isLoading,
    isLoading: isLoading || isRefreshing,
    /** The statuses haven't loaded, or their last read failed and they may be out of date. */
    statusUnconfirmed: data === undefined || error !== null,
  }
}
export type DataSourceConnections = ReturnType<typeof useDataSourceConnections>
