import { RegistryContext } from "@effect/atom-react"
import { use } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { makeCreateOnce } from "#web/api/hooks/create-once.ts"
import type { CreateWorkspaceRequest, UpdateWorkspaceRequest, WorkspaceCreated } from "#web/api/workspaces/workspace.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"
import { workspaceQuery } from "./workspace-details.ts"
import { workspacesListQuery } from "./workspaces-list.ts"

const createWorkspaceMutation = ApiClient.mutation(WorkspacesGroup, "createWorkspace")
const createWorkspaceOnce = makeCreateOnce({
  key: "workspace",
  send: (payload: CreateWorkspaceRequest): Promise<WorkspaceCreated> => createWorkspaceMutation({ payload }),
  query: workspacesListQuery,
  itemsOf: ({ items }) => items,
  isMadeFrom: ({ name }, payload) => name === payload.name,
})
const updateWorkspaceMutation = ApiClient.mutation(WorkspacesGroup, "updateWorkspace")
const deleteWorkspaceMutation = ApiClient.mutation(WorkspacesGroup, "deleteWorkspace")

/** Each write rejects with the backend's failure, and refreshes the shared reads. */
export const useWorkspaceMutations = ({ onChanged }: { readonly onChanged?: () => void } = {}) => {
  const registry = use(RegistryContext)
  const changing = async <A>(answer: Promise<A>, id?: string): Promise<A> => {
    try {
      return await answer
    } finally {
      // After a failure too: only the answer may have been lost.
      registry.refresh(workspacesListQuery)
      if (id !== undefined) registry.refresh(workspaceQuery(id))
      onChanged?.()
    }
  }
  return {
    create: (payload: CreateWorkspaceRequest) => changing(createWorkspaceOnce(registry, payload)),
    update: (id: string, payload: UpdateWorkspaceRequest) =>
      changing(updateWorkspaceMutation({ path: { id }, payload }), id),
    remove: (id: string) => changing(deleteWorkspaceMutation({ path: { id } }), id),
  }
}
