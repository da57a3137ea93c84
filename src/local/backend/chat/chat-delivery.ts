import { Result } from "effect"
import type { ChatDeliveryDestination, ChatDeliveryReceipt } from "#web/api/chat/chat-delivery.ts"
import { ChatUserNotConnected, ChatWorkspaceNotInstalled, InvalidDestination } from "#web/api/chat/chat-errors.ts"
import { deliveryCategorySetting } from "#web/api/chat/delivery-categories.ts"
import type { Member } from "../connectors/connector-store.ts"
import type { World } from "../world.ts"
import type { ChatMessage } from "./chat-store.ts"

export const userNotConnected = new ChatUserNotConnected({ message: "Connect your Slack account first." })
export const botNotInstalled = new ChatWorkspaceNotInstalled({
  message: "Orvo isn't installed in your Slack Workspace.",
})
export const invalidDestination = new InvalidDestination({ message: "Orvo isn't a member of that channel." })

export const isChatConnected = (world: World, member: Member): boolean =>
  world.connectors.connectionOf(member, "slack")?.needsReauth === false

export const isReachable = (world: World, member: Member, { channelId, type }: ChatDeliveryDestination): boolean =>
  type === "dm"
    ? channelId === null
    : world.chat
        .workspaceOf(member.organizationId)
        .channels.some((channel) => channel.channelId === channelId && channel.botIsMember)

/** Posts to the member's direct messages or to a channel. Fails without the member's connection or the bot's access. */
export const sendToChat = (
  world: World,
  member: Member,
  destination: ChatDeliveryDestination,
  message: ChatMessage,
  idempotencyKey: string | null = null,
): Result.Result<ChatDeliveryReceipt, ChatUserNotConnected | ChatWorkspaceNotInstalled | InvalidDestination> => {
  if (!isChatConnected(world, member)) return Result.fail(userNotConnected)
  if (destination.type === "channel" && !world.chat.workspaceOf(member.organizationId).isBotInstalled) {
    return Result.fail(botNotInstalled)
  }
  if (!isReachable(world, member, destination)) return Result.fail(invalidDestination)
  return Result.succeed(world.chat.post(member, destination.channelId, message, idempotencyKey))
}

/** Posts to the member's destination for this category of messages. Null if the category is off or posting fails. */
export const deliverToChat = (
  world: World,
  member: Member,
  message: ChatMessage,
  idempotencyKey: string | null = null,
): ChatDeliveryReceipt | null => {
  const { destination, enabled } = deliveryCategorySetting(world.chat.settingsOf(member.id), message.category)
  return enabled ? Result.getOrNull(sendToChat(world, member, destination, message, idempotencyKey)) : null
}
