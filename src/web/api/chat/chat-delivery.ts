import { Schema } from "effect"
import { NullableText, textUpTo } from "#contract/common/field-kinds.ts"

/** The maximum length of a message's title, and of its body. */
export const CHAT_MESSAGE_TEXT_MAX = 50_000

export const ChatDeliveryCategory = Schema.Literals(["call_summary", "reminder", "prep", "user_initiated"])
export type ChatDeliveryCategory = typeof ChatDeliveryCategory.Type

export const ChatDestinationType = Schema.Literals(["dm", "channel"])
export type ChatDestinationType = typeof ChatDestinationType.Type

/** A direct message goes to the user, and has no channel. */
export const ChatDeliveryDestination = Schema.Struct({ type: ChatDestinationType, channelId: NullableText })
export type ChatDeliveryDestination = typeof ChatDeliveryDestination.Type

export const ChatDeliverySettings = Schema.Struct({
  callSummariesEnabled: Schema.Boolean,
  remindersEnabled: Schema.Boolean,
  prepEnabled: Schema.Boolean,
  userInitiatedSendsEnabled: Schema.Boolean,
  callSummariesDestination: ChatDeliveryDestination,
  remindersDestination: ChatDeliveryDestination,
  prepDestination: ChatDeliveryDestination,
  userInitiatedSendsDestination: ChatDeliveryDestination,
})
export type ChatDeliverySettings = typeof ChatDeliverySettings.Type

/** An update replaces the whole settings. */
export const ChatDeliverySettingsInput = ChatDeliverySettings
export type ChatDeliverySettingsInput = typeof ChatDeliverySettingsInput.Type

/** `appUrl` links back to the web app. */
export const chatMessageFields = {
  title: textUpTo(CHAT_MESSAGE_TEXT_MAX),
  body: textUpTo(CHAT_MESSAGE_TEXT_MAX),
  appUrl: NullableText,
}

export const ChatSendInput = Schema.Struct({
  ...chatMessageFields,
  destination: ChatDeliveryDestination,
  /** Requests with the same key are delivered once. */
  idempotencyKey: Schema.optionalKey(NullableText),
})
export type ChatSendInput = typeof ChatSendInput.Type

/** `chunkCount` is the number of messages into which the text was split. */
export const ChatDeliveryReceipt = Schema.Struct({
  channelId: Schema.String,
  messageId: Schema.String,
  sentAt: Schema.Date,
  chunkCount: Schema.Finite,
})
export type ChatDeliveryReceipt = typeof ChatDeliveryReceipt.Type

export const ChatChannelListing = Schema.Struct({
  channelId: Schema.String,
  channelName: Schema.String,
  isPrivate: Schema.Boolean,
  botIsMember: Schema.Boolean,
})
export type ChatChannelListing = typeof ChatChannelListing.Type

export const ChatChannelInvite = Schema.Struct({ channelIdOrName: Schema.String })
export type ChatChannelInvite = typeof ChatChannelInvite.Type
