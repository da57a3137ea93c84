import { RegistryContext } from "@effect/atom-react"
import { use } from "react"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { sendOrConfirm } from "#web/api/hooks/write.ts"

const channelsQuery = (provider: ChatProvider, includeNonMember: boolean) =>
  ApiClient.query(ChatGroup, "listChatChannels", {
    path: { provider },
    urlParams: { includeNonMember },
    rereadOnFocus: !includeNonMember, // The bot joins a private channel in Slack itself.
  })

const invite = ApiClient.mutation(ChatGroup, "inviteBotToChatChannel")

/** The channels that the bot is a member of, or all. Pass null while there is no bot: the read would be refused. */
export const useChatChannels = (provider: ChatProvider | null, includeNonMember = false) => {
  const { data, error, isLoading, refresh } = useQuery(provider && channelsQuery(provider, includeNonMember))
  return { channels: data ?? null, loading: isLoading, error, refresh }
}

/** Pending until the channel is among the member channels. */
export const useInviteBot = (provider: ChatProvider) => {
  const registry = use(RegistryContext)
  return useWrite(async (channelId: string) => {
    const isMember = async () => {
      const { data } = await reloadQuery(registry, channelsQuery(provider, false))
      return data?.some((channel) => channel.channelId === channelId) === true
    }
    const send = () => invite({ path: { provider }, payload: { channelIdOrName: channelId } })
    await sendOrConfirm(() => send().then(isMember), isMember)
  })
}
