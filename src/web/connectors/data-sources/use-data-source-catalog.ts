/*
 * Serves the data source catalog to React and looks up display names in it. Both hooks go through
 * one module-level query, so they share its cached answer. Until there is an answer the list is
 * empty and names come from the built-in labels.
 */
import { useMemo } from "react"
import { findIcon } from "#design-system/icons/icon-registry.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import type { DataSourceCatalogEntry } from "#web/api/connectors/data-source-catalog.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { connectorDisplay } from "../vocabulary/connector-display.ts"

const catalogQuery = ApiClient.query(DataSourcesGroup, "getDataSourceCatalog", { timeToLive: "10 minutes" })

/** Icons are never fetched, and the backend may name one that this build doesn't have. */
const withBundledIcon = (entry: DataSourceCatalogEntry): DataSourceCatalogEntry =>
  findIcon(entry.icon) ? entry : { ...entry, icon: connectorDisplay(entry.provider).icon }

export const useDataSourceCatalog = () => {
  const { data, error, isLoading, isRefreshing, refresh } = useQuery(catalogQuery)
  // Memoised so that the array keeps its identity between renders until a new answer arrives.
  const connectors = useMemo(() => data?.connectors.map(withBundledIcon) ?? [], [data])
  // `isLoading` is also true during a refresh, when earlier connectors may still be on show;
  // `isInitialLoading` isn't.
  return {
    connectors,
    isInitialLoading: isLoading,
    isLoading: isLoading || isRefreshing,
    failed: error !== null,
    refresh,
  }
}

export const useConnectorDisplayName = (provider: string): string =>
  useDataSourceCatalog().connectors.find((entry) => entry.provider === provider)?.name ??
  connectorProviderLabel(provider)
