import { ApiClient } from "#web/api/client/api-client.ts"
import type { ConnectorDocument } from "#web/api/context/connector-document.ts"
import { contextFilename } from "#web/api/context/context-filename.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import type { ContextItemInput } from "#web/api/context/context-item.ts"

const addToThread = ApiClient.mutation(ContextGroup, "addThreadContext")
const addToWorkspace = ApiClient.mutation(ContextGroup, "addWorkspaceContext")
const pickForThread = ApiClient.mutation(ContextGroup, "addThreadConnectorContext")
const pickForWorkspace = ApiClient.mutation(ContextGroup, "addWorkspaceConnectorContext")
const move = ApiClient.mutation(ContextGroup, "moveContextToWorkspace")
const removeFromThread = ApiClient.mutation(ContextGroup, "removeThreadContext")
const removeFromWorkspace = ApiClient.mutation(ContextGroup, "removeWorkspaceContext")

const withCleanName = (item: ContextItemInput): ContextItemInput => ({
  ...item,
  filename: contextFilename(item.filename),
})

/** Each rejects on failure. */
export const contextMutations = {
  addThreadContext: (threadId: string, item: ContextItemInput) =>
    addToThread({ path: { threadId }, payload: withCleanName(item) }),
  addWorkspaceContext: (workspaceId: string, item: ContextItemInput) =>
    addToWorkspace({ path: { workspaceId }, payload: withCleanName(item) }),
  addThreadConnectorContext: (threadId: string, payload: ConnectorDocument) =>
    pickForThread({ path: { threadId }, payload }),
  addWorkspaceConnectorContext: (workspaceId: string, payload: ConnectorDocument) =>
    pickForWorkspace({ path: { workspaceId }, payload }),
  moveToWorkspace: (contentRecordId: string, workspaceId: string) =>
    move({ path: { contentRecordId }, payload: { workspaceId } }),
  removeThreadContext: (threadId: string, contentRecordId: string) =>
    removeFromThread({ path: { threadId, contentRecordId } }),
  removeWorkspaceContext: (workspaceId: string, contentRecordId: string) =>
    removeFromWorkspace({ path: { workspaceId, contentRecordId } }),
}
