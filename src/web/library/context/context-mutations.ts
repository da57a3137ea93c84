import { ApiClient } from "#web/api/client/api-client.ts"
import type { ConnectorDocument } from "#web/api/context/connector-document.ts"
import { contextFilename } from "#web/api/context/context-filename.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import type { ContextItem, ContextItemInput } from "#web/api/context/context-item.ts"
import { sendOrConfirm } from "#web/api/hooks/write.ts"

const addToThread = ApiClient.mutation(ContextGroup, "addThreadContext")
const addToWorkspace = ApiClient.mutation(ContextGroup, "addWorkspaceContext")
const pickForThread = ApiClient.mutation(ContextGroup, "addThreadConnectorContext")
const pickForWorkspace = ApiClient.mutation(ContextGroup, "addWorkspaceConnectorContext")
const move = ApiClient.mutation(ContextGroup, "moveContextToWorkspace")
const removeFromThread = ApiClient.mutation(ContextGroup, "removeThreadContext")
const removeFromWorkspace = ApiClient.mutation(ContextGroup, "removeWorkspaceContext")

const readOfThread = ApiClient.mutation(ContextGroup, "listThreadContext")
const readOfWorkspace = ApiClient.mutation(ContextGroup, "listWorkspaceContext")

/** A picked document gets its record only when it is added. */
const isItem =
  (added: string | ConnectorDocument) =>
  ({ id, origin }: ContextItem): boolean =>
    typeof added === "string"
      ? id === added
      : origin.kind === "connector" && origin.provider === added.provider && origin.externalId === added.externalId

const threadHolds = (threadId: string, added: string | ConnectorDocument) => async () =>
  (await readOfThread({ path: { threadId } })).some(isItem(added))
const workspaceHolds = (workspaceId: string, added: string | ConnectorDocument) => async () =>
  (await readOfWorkspace({ path: { workspaceId } })).some(isItem(added))

const withCleanName = (item: ContextItemInput): ContextItemInput => ({
  ...item,
  filename: contextFilename(item.filename),
})

/** Each rejects on failure. */
export const contextMutations = {
  addThreadContext: (threadId: string, item: ContextItemInput) =>
    sendOrConfirm(
      () => addToThread({ path: { threadId }, payload: withCleanName(item) }),
      threadHolds(threadId, item.contentRecordId),
    ),
  addWorkspaceContext: (workspaceId: string, item: ContextItemInput) =>
    sendOrConfirm(
      () => addToWorkspace({ path: { workspaceId }, payload: withCleanName(item) }),
      workspaceHolds(workspaceId, item.contentRecordId),
    ),
  addThreadConnectorContext: (threadId: string, payload: ConnectorDocument) =>
    sendOrConfirm(() => pickForThread({ path: { threadId }, payload }), threadHolds(threadId, payload)),
  addWorkspaceConnectorContext: (workspaceId: string, payload: ConnectorDocument) =>
    sendOrConfirm(() => pickForWorkspace({ path: { workspaceId }, payload }), workspaceHolds(workspaceId, payload)),
  moveToWorkspace: (contentRecordId: string, workspaceId: string) =>
    sendOrConfirm(
      () => move({ path: { contentRecordId }, payload: { workspaceId } }),
      workspaceHolds(workspaceId, contentRecordId),
    ),
  removeThreadContext: (threadId: string, contentRecordId: string) =>
    removeFromThread({ path: { threadId, contentRecordId } }),
  removeWorkspaceContext: (workspaceId: string, contentRecordId: string) =>
    removeFromWorkspace({ path: { workspaceId, contentRecordId } }),
}
