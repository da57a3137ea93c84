import { RegistryContext } from "@effect/atom-react"
import { use } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { CreateWorkspaceRequest, UpdateWorkspaceRequest } from "#web/api/workspaces/workspace.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"
import { workspaceQuery } from "./workspace-details.ts"
import { workspacesListQuery } from "./workspaces-list.ts"

const createWorkspaceMutation = ApiClient.mutation(WorkspacesGroup, "createWorkspace")
const updateWorkspaceMutation = ApiClient.mutation(WorkspacesGroup, "updateWorkspace")
const deleteWorkspaceMutation = ApiClient.mutation(WorkspacesGroup, "deleteWorkspace")

/** Each write rejects with the backend's failure, and refreshes the shared reads when it has succeeded. */
export const useWorkspaceMutations = ({ onChanged }: { readonly onChanged?: () => void } = {}) => {
  const registry = use(RegistryContext)
  const changed = <A>(answer: A, id?: string): A => {
    registry.refresh(workspacesListQuery)
    if (id !== undefined) registry.refresh(workspaceQuery(id))
    onChanged?.()
    return answer
  }
  return {
    create: async (payload: CreateWorkspaceRequest) => changed(await createWorkspaceMutation({ payload })),
    update: async (id: string, payload: UpdateWorkspaceRequest) =>
      changed(await updateWorkspaceMutation({ path: { id }, payload }), id),
    remove: async (id: string) => changed(await deleteWorkspaceMutation({ path: { id } }), id),
  }
}
