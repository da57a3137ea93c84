import { ApiClient } from "#web/api/client/api-client.ts"
import type { PageRequest } from "#web/api/hooks/use-paged-search.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"

export const WORKSPACES_REACTIVITY_KEYS = ["workspaces"] as const

/** What pickers offer: the first hundred workspaces, in one request. */
export const workspacesListQuery = ApiClient.query(WorkspacesGroup, "listWorkspaces", {
  urlParams: { pageSize: 100 },
  reactivityKeys: WORKSPACES_REACTIVITY_KEYS,
})

export const workspacesPageQuery = (request: PageRequest) =>
  ApiClient.query(WorkspacesGroup, "listWorkspaces", { urlParams: request, reactivityKeys: WORKSPACES_REACTIVITY_KEYS })

const LOAD_ERROR = new Error("Failed to load workspaces")

export const useWorkspacesList = () => {
  const { data, error, isLoading, isRefreshing, refresh } = useQuery(workspacesListQuery)
  return {
    data: data ?? null,
    loading: isLoading || isRefreshing,
    error: error === null ? null : LOAD_ERROR,
    refetch: refresh,
  }
}
