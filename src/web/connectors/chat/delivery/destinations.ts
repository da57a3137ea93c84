import type { ChatChannelListing, ChatDeliveryDestination } from "#web/api/chat/chat-delivery.ts"

/** Stands for the direct message where a picker otherwise holds a channel's id. */
export const DM_CHOICE = "__dm__"

export const choiceOf = ({ channelId, type }: ChatDeliveryDestination): string =>
  type === "dm" ? DM_CHOICE : (channelId ?? "")

export const destinationOf = (choice: string): ChatDeliveryDestination =>
  choice === DM_CHOICE ? { type: "dm", channelId: null } : { type: "channel", channelId: choice }

export const channelLabel = (channelId: string | null, channels: ReadonlyArray<ChatChannelListing> | null): string =>
  `#${channels?.find((channel) => channel.channelId === channelId)?.channelName ?? "channel"}`
