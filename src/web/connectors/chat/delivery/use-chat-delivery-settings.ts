import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import type { ChatDeliverySettings } from "#web/api/chat/chat-delivery.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { optimisticValue } from "#web/api/hooks/optimistic.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"

const settingsQuery = (provider: ChatProvider) =>
  ApiClient.query(ChatGroup, "getChatDeliverySettings", { path: { provider } })

const save = ApiClient.mutation(ChatGroup, "updateChatDeliverySettings")

/** Pass null while the user isn't connected: the read would be refused. */
export const useChatDeliverySettings = (provider: ChatProvider | null) => {
  const { data, error, isLoading, refresh } = useQuery(provider && settingsQuery(provider))
  return { settings: data ?? null, loading: isLoading, error, refresh }
}

/** Each save replaces all the settings, so saves leave in order: an older one must not land last. */
export const useSaveChatDeliverySettings = (provider: ChatProvider) =>
  useWrite((payload: ChatDeliverySettings) => save({ path: { provider }, payload }), {
    key: `chat-delivery-settings:${provider}`,
    optimistic: (settings) => optimisticValue(settingsQuery(provider), settings),
  })
