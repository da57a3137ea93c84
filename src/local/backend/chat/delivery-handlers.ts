import { Effect } from "effect"
import { InviteFailed } from "#web/api/chat/chat-errors.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { DELIVERY_CATEGORIES, deliveryCategorySetting } from "#web/api/chat/delivery-categories.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { serve } from "../serving.ts"
import {
  botNotInstalled,
  invalidDestination,
  isChatConnected,
  isReachable,
  sendToChat,
  userNotConnected,
} from "./chat-delivery.ts"

export const deliveryHandlers = serve(ChatGroup, ({ world }) => {
  const { chat } = world

  const connectedMember = Effect.flatMap(CurrentUser, (member) =>
    isChatConnected(world, member) ? Effect.succeed(member) : Effect.fail(userNotConnected),
  )

  const workspaceWithBot = Effect.flatMap(CurrentUser, ({ organizationId }) => {
    const workspace = chat.workspaceOf(organizationId)
    return workspace.isBotInstalled ? Effect.succeed(workspace) : Effect.fail(botNotInstalled)
  })

  return {
    getChatDeliverySettings: () => Effect.map(connectedMember, ({ id }) => chat.settingsOf(id)),

    updateChatDeliverySettings: Effect.fnUntraced(function* ({ payload }) {
      const member = yield* connectedMember
      for (const { category } of DELIVERY_CATEGORIES) {
        const { destination } = deliveryCategorySetting(payload, category)
        const held = deliveryCategorySetting(chat.settingsOf(member.id), category).destination
        // Each request contains all destinations, so an unchanged channel that the bot has left must not block the
        // others.
        const isKept = destination.type === held.type && destination.channelId === held.channelId
        if (!isKept && !isReachable(world, member, destination)) return yield* invalidDestination
      }
      chat.saveSettings(member.id, payload)
      return payload
    }),

    sendUserInitiatedChatMessage: Effect.fnUntraced(function* ({ payload: { destination, idempotencyKey, ...text } }) {
      const message = { ...text, category: "user_initiated" } as const
      return yield* Effect.fromResult(sendToChat(world, yield* CurrentUser, destination, message, idempotencyKey))
    }),

    listChatChannels: ({ query }) =>
      Effect.map(workspaceWithBot, ({ channels }) =>
        channels.filter((each) => each.botIsMember || query.includeNonMember),
      ),

    inviteBotToChatChannel: Effect.fnUntraced(function* ({ payload: { channelIdOrName } }) {
      const channel = (yield* workspaceWithBot).channels.find(
        ({ channelId, channelName }) =>
          channelId === channelIdOrName || channelName === channelIdOrName.replace(/^#/, ""),
      )
      if (!channel) return yield* new InviteFailed({ message: "There is no such channel." })
      if (channel.isPrivate && !channel.botIsMember) {
        const message = `#${channel.channelName} is private. Ask one of its members to add Orvo in Slack.`
        return yield* new InviteFailed({ message })
      }
      channel.botIsMember = true
      return channel
    }),
  }
})
