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
  const changed = <A>(answer: A): A => {
    registry.refresh(workspacesListQuery)
    onChanged?.()
    return answer
  }
  return {
    create: (payload: CreateWorkspaceRequest) => createWorkspaceMutation({ payload }).then(changed),
    update: async (id: string, payload: UpdateWorkspaceRequest) => {
      const workspace = await updateWorkspaceMutation({ path: { id }, payload })
      registry.refresh(workspaceQuery(id))
      return changed(workspace)
    },
    remove: (id: string) => deleteWorkspaceMutation({ path: { id } }).then(changed),
  }
}
