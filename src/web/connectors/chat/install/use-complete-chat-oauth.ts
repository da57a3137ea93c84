import { RegistryContext } from "@effect/atom-react"
import { use, useCallback } from "react"
import type { ChatOAuthCompletion, ChatProvider } from "#web/api/chat/chat-connection.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { sendOrFind } from "#web/api/hooks/write.ts"
import { chatConnectionStatusQuery } from "../use-chat-connection-status.ts"

export const CHAT_STATUS_KEYS = ["chat-connection-status"] as const

const complete = ApiClient.mutation(ChatGroup, "completeChatOAuth")

/** Finishes the install of the workspace's bot. The result holds `redirectTo` or the failure; it never rejects. */
export const useCompleteChatOAuth = () => {
  const registry = use(RegistryContext)
  const { run } = useWrite(({ provider, ...payload }: ChatOAuthCompletion & { readonly provider: ChatProvider }) =>
    sendOrFind(
      () => complete({ path: { provider }, payload, reactivityKeys: CHAT_STATUS_KEYS }),
      async () => {
        const { data } = await reloadQuery(registry, chatConnectionStatusQuery(provider))
        return data?.workspaceInstalled ? { redirectTo: "" } : undefined // The flow's stored path is taken instead.
      },
    ),
  )
  const completeConnection = useCallback(
    (provider: ChatProvider, code: string, state: string) => run({ provider, code, state }),
    [run],
  )
  return { completeConnection }
}
