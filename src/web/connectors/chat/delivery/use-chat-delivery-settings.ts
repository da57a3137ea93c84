import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import type { ChatDeliverySettings } from "#web/api/chat/chat-delivery.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { optimisticChange } from "#web/api/hooks/optimistic.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"

const settingsQuery = (provider: ChatProvider) =>
  ApiClient.query(ChatGroup, "getChatDeliverySettings", { path: { provider }, rereadOnFocus: true })

const readStored = ApiClient.mutation(ChatGroup, "getChatDeliverySettings")
const save = ApiClient.mutation(ChatGroup, "updateChatDeliverySettings")

/** Pass null while the user isn't connected: the read would be refused. */
export const useChatDeliverySettings = (provider: ChatProvider | null) => {
  const { data, error, isLoading, refresh } = useQuery(provider && settingsQuery(provider))
  return { settings: data ?? null, loading: isLoading, error, refresh }
}

/**
 * Each save replaces all the settings. So saves leave in order, lest an older one land last, and each changes what is
 * stored: another window may have changed it, and a click into this one comes before the reread.
 */
export const useSaveChatDeliverySettings = (provider: ChatProvider) =>
  useWrite(
    async (change: (stored: ChatDeliverySettings) => ChatDeliverySettings) =>
      save({ path: { provider }, payload: change(await readStored({ path: { provider } })) }),
    {
      key: `chat-delivery-settings:${provider}`,
      optimistic: (change) => optimisticChange(settingsQuery(provider), change),
    },
  )
