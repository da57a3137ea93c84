import type { ChatCapability, ChatCapabilityStatus, ChatProvider } from "#web/api/chat/chat-connection.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"

/** The user's own connection is a data source, and the workspace's bot is not: a change of either counts. */
const CHAT_READ_KEYS = ["data-source-connections", "chat-connection-status"] as const

export const chatConnectionStatusQuery = (provider: ChatProvider) =>
  ApiClient.query(ChatGroup, "getChatConnectionStatus", {
    path: { provider },
    reactivityKeys: CHAT_READ_KEYS,
    rereadOnFocus: true,
  })

export const useChatConnectionStatus = (provider: ChatProvider | null) => {
  const { data, error, isLoading, isRefreshing, refresh } = useQuery(provider && chatConnectionStatusQuery(provider))
  return { status: data ?? null, loading: isLoading || isRefreshing, isInitialLoading: isLoading, error, refresh }
}

export const hasChatCapability = (capabilities: ReadonlyArray<ChatCapabilityStatus>, wanted: ChatCapability): boolean =>
  capabilities.some(({ available, capability }) => available && capability === wanted)
