import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import type { ChatSendInput } from "#web/api/chat/chat-delivery.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"

export type ChatMessageText = Pick<ChatSendInput, "title" | "body" | "appUrl">

const send = ApiClient.mutation(ChatGroup, "sendUserInitiatedChatMessage")

export const useChatSend = (provider: ChatProvider) =>
  useWrite((payload: ChatSendInput) => send({ path: { provider }, payload }))
