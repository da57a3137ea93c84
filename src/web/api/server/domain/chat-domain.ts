/*
 * Covers the exchange with Slack in both directions. An incoming request starts as raw headers and
 * text, becomes a verified event with an id, and may then be read as a mention; its handling ends
 * in one of several outcomes told apart by `type`. Outgoing messages yield receipts, and
 * deliveries can be scheduled. Connections link a person to a Slack user and installs link an
 * organization to a Slack workspace, with tokens kept in a separate credential schema.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { apiError, internalError } from "../../common/api-error.ts"
import { ChatProvider } from "../../chat/chat-connection.ts"
import { ChatDeliveryCategory, chatMessageFields } from "../../chat/chat-delivery.ts"

/**
 * This brand and the two below are all plain strings at run time; they stop the compiler from
 * accepting one kind of id for another.
 */
export const ChatConnectionId = Schema.String.pipe(Schema.brand("ChatConnectionId"))
export type ChatConnectionId = typeof ChatConnectionId.Type

export const ChatWorkspaceInstallId = Schema.String.pipe(Schema.brand("ChatWorkspaceInstallId"))
export type ChatWorkspaceInstallId = typeof ChatWorkspaceInstallId.Type

export const ChatDeliveryId = Schema.String.pipe(Schema.brand("ChatDeliveryId"))
export type ChatDeliveryId = typeof ChatDeliveryId.Type

/** Every "platform" id is Slack's own. */
const workspace = { provider: ChatProvider, platformWorkspaceId: Schema.String }

/**
 * Links our user to Slack's. `platformUserId` is to be read together with `platformWorkspaceId`,
 * so a lookup by the user id alone leaves out part of the key.
 */
export const ChatIdentityMapping = Schema.Struct({
  userId: UserId,
  organizationId: OrganizationId,
  ...workspace,
  platformUserId: Schema.String,
})
export type ChatIdentityMapping = typeof ChatIdentityMapping.Type

/**
 * Spreads the mapping, so a connection can be used wherever a ChatIdentityMapping is expected. It
 * has the granted scopes but no token.
 */
export const ChatUserConnection = Schema.Struct({
  id: ChatConnectionId,
  ...ChatIdentityMapping.fields,
  platformWorkspaceName: NullableText,
  platformUserName: NullableText,
  grantedScopes: Schema.Array(Schema.String),
  connectedAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type ChatUserConnection = typeof ChatUserConnection.Type

/**
 * Shared by Slack's installation response and our record of it, so that the two stay in step.
 */
const installedBot = {
  platformWorkspaceName: NullableText,
  botPlatformUserId: Schema.String,
  installerPlatformUserId: Schema.String,
  grantedScopes: Schema.Array(Schema.String),
}

/**
 * Two fields name the installer: `installerPlatformUserId` is Slack's id and required, while
 * `installedByUserId` is ours and may be null.
 */
export const ChatWorkspaceInstall = Schema.Struct({
  id: ChatWorkspaceInstallId,
  organizationId: OrganizationId,
  ...workspace,
  ...installedBot,
  installedByUserId: Schema.NullOr(UserId),
  installedAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type ChatWorkspaceInstall = typeof ChatWorkspaceInstall.Type

export const ChatCredentialScope = Schema.Literals(["user", "workspace"])
export type ChatCredentialScope = typeof ChatCredentialScope.Type

/**
 * `scope` says whether the token acts for one user or for the workspace, so carry it along with
 * the token.
 */
export const ChatProviderCredential = Schema.Struct({ scope: ChatCredentialScope, token: Schema.String })
export type ChatProviderCredential = typeof ChatProviderCredential.Type

/** Slack's response to a completed installation. */
export const ChatProviderWorkspaceInstall = Schema.Struct({
  type: Schema.Literal("workspace"),
  credential: ChatProviderCredential,
  platformWorkspaceId: Schema.String,
  ...installedBot,
})
/**
 * Lacks our organization, the record id and the dates, which must be added to make a
 * ChatWorkspaceInstall. The credential has no place in that record and has to be handled
 * separately.
 */
export type ChatProviderWorkspaceInstall = typeof ChatProviderWorkspaceInstall.Type

/** `threadId` is Slack's thread, not ours. */
export const ChatMessageRef = Schema.Struct({
  ...workspace,
  channelId: Schema.String,
  messageId: Schema.String,
  threadId: NullableText,
})
/**
 * Slack's message ids are timestamps that are unique within a channel, so keep `channelId` and the
 * workspace with `messageId` when storing or comparing a reference.
 */
export type ChatMessageRef = typeof ChatMessageRef.Type

/** A search hit. */
export const ChatMessageResult = Schema.Struct({
  messageRef: ChatMessageRef,
  channelName: NullableText,
  authorName: NullableText,
  sentAt: Schema.Date,
  permalink: NullableText,
  text: Schema.String,
})
export type ChatMessageResult = typeof ChatMessageResult.Type

export const ChatThreadMessage = Schema.Struct({
  authorPlatformUserId: Schema.String,
  authorName: NullableText,
  sentAt: Schema.Date,
  text: Schema.String,
})
export type ChatThreadMessage = typeof ChatThreadMessage.Type

/** A request that claims to come from Slack, before its signature is checked. */
export const ChatIncomingEvent = Schema.Struct({
  provider: ChatProvider,
  headers: Schema.Record(Schema.String, Schema.String),
  body: Schema.String,
})
/**
 * `body` stays text because Slack signs the raw request body. Parsing it and writing it out again
 * can change the bytes, and the signature would no longer match.
 */
export type ChatIncomingEvent = typeof ChatIncomingEvent.Type

/**
 * Slack can send the same event again with the same id, so `eventId` is what reveals a repeat,
 * which ChatIgnored reports as "duplicate". `payload` is still JSON of unknown shape.
 */
export const ChatVerifiedEvent = Schema.Struct({
  ...workspace,
  eventId: Schema.String,
  eventType: Schema.String,
  receivedAt: Schema.Date,
  payload: Schema.Json,
})
export type ChatVerifiedEvent = typeof ChatVerifiedEvent.Type

/**
 * `platformUserId` is Slack's id of the user, not a UserId; a ChatIdentityMapping holds both. The
 * spread message reference gives the channel and thread for a reply.
 */
export const ChatMentionEvent = Schema.Struct({
  eventId: Schema.String,
  ...ChatMessageRef.fields,
  platformUserId: Schema.String,
  text: Schema.String,
})
export type ChatMentionEvent = typeof ChatMentionEvent.Type

/** How the assistant should answer on a chat surface. */
export const ExternalChatHint = Schema.Struct({
  surface: ChatProvider,
  systemUserId: UserId,
  organizationId: OrganizationId,
  outputFormat: Schema.String,
  noStreaming: Schema.Boolean,
  maxResponseTokens: Schema.Finite,
})
export type ExternalChatHint = typeof ExternalChatHint.Type

export const ChatOutboundMessage = Schema.Struct({ text: Schema.String })
export type ChatOutboundMessage = typeof ChatOutboundMessage.Type

/**
 * Has no provider or workspace, so both must come from the context when a ChatMessageRef is built
 * from a receipt.
 */
export const ChatOutboundReceipt = Schema.Struct({
  channelId: Schema.String,
  messageId: Schema.String,
  postedAt: Schema.Date,
})
export type ChatOutboundReceipt = typeof ChatOutboundReceipt.Type

export const ChatDeliveryPayload = Schema.Struct({ category: ChatDeliveryCategory, ...chatMessageFields })
export type ChatDeliveryPayload = typeof ChatDeliveryPayload.Type

export const ChatDeliveryScheduledReceipt = Schema.Struct({ deliveryId: ChatDeliveryId, scheduledAt: Schema.Date })
export type ChatDeliveryScheduledReceipt = typeof ChatDeliveryScheduledReceipt.Type

// The outcomes of one event from Slack, distinguished by `type`.

export const ChatHandled = Schema.Struct({ type: Schema.Literal("handled"), receipt: ChatOutboundReceipt })
export type ChatHandled = typeof ChatHandled.Type

/**
 * A normal outcome, not an error. "self_or_bot" matters because an assistant that answered its own
 * posts could keep triggering itself.
 */
export const ChatIgnored = Schema.Struct({
  type: Schema.Literal("ignored"),
  reason: Schema.Literals(["duplicate", "self_or_bot", "unsupported_event_type"]),
})
export type ChatIgnored = typeof ChatIgnored.Type

/**
 * A message was posted here too, hence the receipt, but `type` keeps it apart from "handled". The
 * literal is "connection_prompt", not the name of the schema.
 */
export const ChatDeferredToConnectionPrompt = Schema.Struct({
  type: Schema.Literal("connection_prompt"),
  receipt: ChatOutboundReceipt,
})
export type ChatDeferredToConnectionPrompt = typeof ChatDeferredToConnectionPrompt.Type

export const ChatDeferredToInstallRequired = Schema.Struct({
  type: Schema.Literal("install_required"),
  receipt: ChatOutboundReceipt,
})
export type ChatDeferredToInstallRequired = typeof ChatDeferredToInstallRequired.Type

/**
 * Has no receipt, because the outcome is a change to stored access and not a posted message.
 */
export const ChatLifecycleApplied = Schema.Struct({
  type: Schema.Literal("lifecycle"),
  action: Schema.Literals(["workspace_uninstalled", "user_tokens_revoked"]),
})
export type ChatLifecycleApplied = typeof ChatLifecycleApplied.Type

/**
 * `response` is the text to answer the request with. Slack verifies an event URL by sending a
 * challenge that it expects back.
 */
export const ChatHandshakeResponded = Schema.Struct({ type: Schema.Literal("handshake"), response: Schema.String })
export type ChatHandshakeResponded = typeof ChatHandshakeResponded.Type

/**
 * The 401 separates an expired credential from a missing scope, which is an internal error without
 * a status given here.
 */
export class ChatCredentialExpired extends apiError<ChatCredentialExpired>()("ChatCredentialExpired", 401) {}

export class ChatCredentialMissingScope extends internalError<ChatCredentialMissingScope>()(
  "ChatCredentialMissingScope",
) {}

export class ChatMentionRejected extends apiError<ChatMentionRejected>()("ChatMentionRejected", 422) {}

/**
 * Written out instead of using apiError because it has an extra field, `missingCapability`, which
 * is null when no particular capability is to blame.
 */
export class ChatProviderStartupFailed extends Schema.TaggedError<ChatProviderStartupFailed>()(
  "ChatProviderStartupFailed",
  { message: Schema.String, missingCapability: NullableText },
  { httpApiStatus: 500 },
) {}
