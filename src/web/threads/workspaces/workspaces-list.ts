import { RegistryContext } from "@effect/atom-react"
import { use } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { CreateWorkspaceRequest, WorkspaceCreated } from "#web/api/workspaces/workspace.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"

/** What pickers offer: the first hundred workspaces, in one request. */
export const workspacesListQuery = ApiClient.query(WorkspacesGroup, "listWorkspaces", { urlParams: { pageSize: 100 } })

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

const createWorkspace = ApiClient.mutation(WorkspacesGroup, "createWorkspace")

/** Each write rejects with the backend's failure, and refreshes the shared list when it has succeeded. */
export const useWorkspaceMutations = () => {
  const registry = use(RegistryContext)
  return {
    create: async (payload: CreateWorkspaceRequest): Promise<WorkspaceCreated> => {
      const workspace = await createWorkspace({ payload })
      registry.refresh(workspacesListQuery)
      return workspace
    },
  }
}
