import { RegistryContext } from "@effect/atom-react"
import { use } from "react"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import type { ChatDeliverySettings } from "#web/api/chat/chat-delivery.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { optimisticValue, shownRead } from "#web/api/hooks/optimistic.ts"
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

interface DeliveryChange {
  readonly wanted: ChatDeliverySettings
  /** The settings that the user saw and changed, with the changes that are still being saved. */
  readonly known: ChatDeliverySettings | undefined
}

/** What is stored now, with only the fields changed that the user has changed here. */
const mergeInto = (stored: ChatDeliverySettings, { known, wanted }: DeliveryChange): ChatDeliverySettings => {
  const isChanged = (field: string, value: unknown) =>
    JSON.stringify(value) !== JSON.stringify(known?.[field as keyof ChatDeliverySettings])
  const changes = Object.entries(wanted).filter(([field, value]) => isChanged(field, value))
  return { ...stored, ...Object.fromEntries(changes) }
}

/**
 * Each save replaces all the settings. So saves leave in order, lest an older one land last, and each starts from what is
 * stored: another window may have changed it, and a click into this one comes before the reread.
 */
export const useSaveChatDeliverySettings = (provider: ChatProvider) => {
  const registry = use(RegistryContext)
  const query = settingsQuery(provider)
  const { run, ...write } = useWrite(
    async (change: DeliveryChange) =>
      save({ path: { provider }, payload: mergeInto(await readStored({ path: { provider } }), change) }),
    {
      key: `chat-delivery-settings:${provider}`,
      optimistic: ({ wanted }) => optimisticValue(query, wanted),
    },
  )
  return {
    ...write,
    run: (wanted: ChatDeliverySettings) => run({ wanted, known: registry.get(shownRead(query)).data }),
  }
}
