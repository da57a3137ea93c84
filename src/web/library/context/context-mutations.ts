import { ApiClient } from "#web/api/client/api-client.ts"
import type { ConnectorDocument } from "#web/api/context/connector-document.ts"
import { contextFilename } from "#web/api/context/context-filename.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import type { ContextItemInput } from "#web/api/context/context-item.ts"
import { sendOrConfirm } from "#web/api/hooks/write.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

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

const isAlreadyThere = (error: unknown): boolean =>
  ["DuplicateContextDocument", "WorkspaceContextReadOnly"].includes(errorTagOf(error) ?? "")

/** If the answer is lost, a second request tells: what has been added or moved already is refused. */
const addOnce = (send: () => Promise<unknown>): Promise<void> =>
  sendOrConfirm(send, () => send().then(() => true, isAlreadyThere))

/** Each rejects on failure. */
export const contextMutations = {
  addThreadContext: (threadId: string, item: ContextItemInput) =>
    addOnce(() => addToThread({ path: { threadId }, payload: withCleanName(item) })),
  addWorkspaceContext: (workspaceId: string, item: ContextItemInput) =>
    addOnce(() => addToWorkspace({ path: { workspaceId }, payload: withCleanName(item) })),
  addThreadConnectorContext: (threadId: string, payload: ConnectorDocument) =>
    addOnce(() => pickForThread({ path: { threadId }, payload })),
  addWorkspaceConnectorContext: (workspaceId: string, payload: ConnectorDocument) =>
    addOnce(() => pickForWorkspace({ path: { workspaceId }, payload })),
  moveToWorkspace: (contentRecordId: string, workspaceId: string) =>
    addOnce(() => move({ path: { contentRecordId }, payload: { workspaceId } })),
  removeThreadContext: (threadId: string, contentRecordId: string) =>
    removeFromThread({ path: { threadId, contentRecordId } }),
  removeWorkspaceContext: (workspaceId: string, contentRecordId: string) =>
    removeFromWorkspace({ path: { workspaceId, contentRecordId } }),
}
