import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { readableItems } from "#contract/common/readable-items.ts"
import { OAuthStart, OriginText } from "../common/oauth.ts"

export const ChatProvider = Schema.Literal("slack")
export type ChatProvider = typeof ChatProvider.Type

/** Search and direct messages come with the user's own connection; mentions and channel posts need the workspace's bot. */
export const ChatCapability = Schema.Literals(["search", "mentions", "dm_delivery", "channel_delivery"])
export type ChatCapability = typeof ChatCapability.Type

export const ChatCapabilityStatus = Schema.Struct({
  capability: ChatCapability,
  available: Schema.Boolean,
  missingScopes: Schema.Array(Schema.String),
})
export type ChatCapabilityStatus = typeof ChatCapabilityStatus.Type

export const ChatConnectionStatus = Schema.Struct({
  provider: ChatProvider,
  userConnected: Schema.Boolean,
  workspaceInstalled: Schema.Boolean,
  platformWorkspaceId: NullableText,
  platformWorkspaceName: NullableText,
  platformUserName: NullableText,
  capabilities: readableItems(ChatCapabilityStatus),
})
export type ChatConnectionStatus = typeof ChatConnectionStatus.Type

export const ChatInstallInput = Schema.Struct({ returnPath: Schema.String, origin: Schema.optionalKey(OriginText) })
export type ChatInstallInput = typeof ChatInstallInput.Type

export const ChatAuthStart = OAuthStart
export type ChatAuthStart = typeof ChatAuthStart.Type

export const ChatOAuthCompletion = Schema.Struct({ state: Schema.String, code: Schema.String })
export type ChatOAuthCompletion = typeof ChatOAuthCompletion.Type

export const ChatShareLinkInput = Schema.Struct({ returnPath: Schema.String })
export type ChatShareLinkInput = typeof ChatShareLinkInput.Type
