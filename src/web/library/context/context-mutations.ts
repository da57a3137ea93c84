import { ApiClient } from "#web/api/client/api-client.ts"
import type { ConnectorDocument } from "#web/api/context/connector-document.ts"
import { contextFilename } from "#web/api/context/context-filename.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import type { ContextItem, ContextItemInput } from "#web/api/context/context-item.ts"
import { sendOrConfirm } from "#web/api/hooks/write.ts"

const readThread = ApiClient.mutation(ContextGroup, "listThreadContext")
const readWorkspace = ApiClient.mutation(ContextGroup, "listWorkspaceContext")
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

type ItemTest = (item: ContextItem) => boolean

const hasId =
  (id: string): ItemTest =>
  (item) =>
    item.id === id
const isFrom =
  ({ externalId, provider }: ConnectorDocument): ItemTest =>
  ({ origin }) =>
    origin.kind === "connector" && origin.provider === provider && origin.externalId === externalId

/** For `sendOrConfirm`. */
const inThread = (threadId: string, test: ItemTest) => async () =>
  (await readThread({ path: { threadId } })).some((item) => !item.inherited && test(item))
const inWorkspace = (workspaceId: string, test: ItemTest) => async () =>
  (await readWorkspace({ path: { workspaceId } })).some(test)
const not = (isTrue: () => Promise<boolean>) => async () => !(await isTrue())

/** Each rejects on failure. */
export const contextMutations = {
  addThreadContext: (threadId: string, item: ContextItemInput) =>
    sendOrConfirm(
      () => addToThread({ path: { threadId }, payload: withCleanName(item) }),
      inThread(threadId, hasId(item.contentRecordId)),
    ),
  addWorkspaceContext: (workspaceId: string, item: ContextItemInput) =>
    sendOrConfirm(
      () => addToWorkspace({ path: { workspaceId }, payload: withCleanName(item) }),
      inWorkspace(workspaceId, hasId(item.contentRecordId)),
    ),
  addThreadConnectorContext: (threadId: string, payload: ConnectorDocument) =>
    sendOrConfirm(() => pickForThread({ path: { threadId }, payload }), inThread(threadId, isFrom(payload))),
  addWorkspaceConnectorContext: (workspaceId: string, payload: ConnectorDocument) =>
    sendOrConfirm(
      () => pickForWorkspace({ path: { workspaceId }, payload }),
      inWorkspace(workspaceId, isFrom(payload)),
    ),
  moveToWorkspace: (contentRecordId: string, workspaceId: string) =>
    sendOrConfirm(
      () => move({ path: { contentRecordId }, payload: { workspaceId } }),
      inWorkspace(workspaceId, hasId(contentRecordId)),
    ),
  removeThreadContext: (threadId: string, contentRecordId: string) =>
    sendOrConfirm(
      () => removeFromThread({ path: { threadId, contentRecordId } }),
      not(inThread(threadId, hasId(contentRecordId))),
    ),
  removeWorkspaceContext: (workspaceId: string, contentRecordId: string) =>
    sendOrConfirm(
      () => removeFromWorkspace({ path: { workspaceId, contentRecordId } }),
      not(inWorkspace(workspaceId, hasId(contentRecordId))),
    ),
}
