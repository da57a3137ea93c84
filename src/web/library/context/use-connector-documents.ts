import { clipped } from "#contract/common/text.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { CONNECTOR_SEARCH_MAX } from "#web/api/context/connector-document.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

/** The thread or workspace whose documents are excluded from the results, because they are already added. */
export interface PickerScope {
  readonly threadId?: string | undefined
  readonly workspaceId?: string | undefined
}

export const connectorListingFailureKind = (error: unknown): "reauth" | "unavailable" =>
  errorTagOf(error) === "ConnectorReauthRequired" ? "reauth" : "unavailable"

export const useConnectorDocuments = (provider: string, scope: PickerScope, search: string) => {
  const urlParams = { provider, search: clipped(search, CONNECTOR_SEARCH_MAX), ...scope }
  const { data, error, isLoading, refresh } = useQuery(
    ApiClient.query(ContextGroup, "listConnectorDocuments", { urlParams }),
  )
  return {
    documents: data ?? [],
    isLoading,
    failure: error === null ? null : connectorListingFailureKind(error),
    retry: refresh,
  }
}

const connectorsQuery = ApiClient.query(ContextGroup, "listDocumentTypeConnectors", { timeToLive: "Infinity" })

export const useDocumentConnectors = (enabled: boolean) => {
  const { data, refresh } = useQuery(enabled ? connectorsQuery : null)
  return { connectors: data ?? [], refresh }
}
