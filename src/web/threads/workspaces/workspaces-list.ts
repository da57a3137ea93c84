import { RegistryContext, useAtomRefresh, useAtomValue } from "@effect/atom-react"
import { Option } from "effect"
import { AsyncResult } from "effect/reactivity"
import { use, useMemo } from "react"
import { isReading } from "#web/account/read-states.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { CreateWorkspaceRequest, WorkspaceCreated } from "#web/api/workspaces/workspace.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"

/** What pickers offer: the first hundred workspaces, in one request. */
export const workspacesListQuery = ApiClient.query(WorkspacesGroup, "listWorkspaces", { urlParams: { pageSize: 100 } })

export const useWorkspacesList = () => {
  const result = useAtomValue(workspacesListQuery)
  const hasFailed = AsyncResult.isFailure(result)
  return {
    data: Option.getOrNull(AsyncResult.value(result)),
    loading: isReading(result),
    error: useMemo(() => (hasFailed ? new Error("Failed to load workspaces") : null), [hasFailed]),
    refetch: useAtomRefresh(workspacesListQuery),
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
