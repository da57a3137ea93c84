import { ApiClient } from "#web/api/client/api-client.ts"
import type { CreateWorkspaceRequest, UpdateWorkspaceRequest } from "#web/api/workspaces/workspace.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"
import { WORKSPACES_REACTIVITY_KEYS as reactivityKeys } from "./workspaces-list.ts"

const createWorkspace = ApiClient.mutation(WorkspacesGroup, "createWorkspace")
const updateWorkspace = ApiClient.mutation(WorkspacesGroup, "updateWorkspace")
const deleteWorkspace = ApiClient.mutation(WorkspacesGroup, "deleteWorkspace")

/** Each rejects with the backend's failure. */
export const workspaceMutations = {
  create: (payload: CreateWorkspaceRequest) => createWorkspace({ payload, reactivityKeys }),
  update: (id: string, payload: UpdateWorkspaceRequest) => updateWorkspace({ path: { id }, payload, reactivityKeys }),
  remove: (id: string) => deleteWorkspace({ path: { id }, reactivityKeys }),
}
