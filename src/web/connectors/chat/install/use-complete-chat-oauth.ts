import { useCallback } from "react"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"

export const CHAT_STATUS_KEYS = ["chat-connection-status"] as const

export const completeChatOAuthMutation = ApiClient.mutation(ChatGroup, "completeChatOAuth")

/** Finishes the install of the workspace's bot. The result holds `redirectTo` or the failure; it never rejects. */
export const useCompleteChatOAuth = () => {
  const { run } = useWrite(completeChatOAuthMutation)
  const completeConnection = useCallback(
    (provider: ChatProvider, code: string, state: string) =>
      run({ path: { provider }, payload: { code, state }, reactivityKeys: CHAT_STATUS_KEYS }),
    [run],
  )
  return { completeConnection }
}
