import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import {
  ChatAuthStart,
  ChatConnectionStatus,
  ChatInstallInput,
  ChatOAuthCompletion,
  ChatProvider,
  ChatShareLinkInput,
} from "./chat-connection.ts"
import {
  ChatChannelInvite,
  ChatChannelListing,
  ChatDeliveryReceipt,
  ChatDeliverySettings,
  ChatDeliverySettingsInput,
  ChatSendInput,
} from "./chat-delivery.ts"
import {
  ChatConnectionFailed,
  ChatDeliveryFailed,
  ChatIdentityConflict,
  ChatInsufficientPermissions,
  ChatInvalidOAuthState,
  ChatRateLimited,
  ChatUnavailable,
  ChatUserNotConnected,
  ChatWorkspaceNotInstalled,
  InvalidDeliverySettings,
  InvalidDestination,
  InvalidReturnPath,
  InviteFailed,
} from "./chat-errors.ts"

const params = { provider: ChatProvider }
const installErrors = [ChatConnectionFailed, InvalidReturnPath] as const
const workspaceErrors = [ChatWorkspaceNotInstalled, ChatRateLimited, ChatUnavailable] as const

/** The chat workspace's bot and its deliveries. The user's own connection is the data source "slack". */
export class ChatGroup extends HttpApiGroup.make("chat")
  .add(
    HttpApiEndpoint.post("initiateWorkspaceInstall", "/chat/workspace/initiate/:provider", {
      params,
      payload: ChatInstallInput,
      success: ChatAuthStart,
      error: installErrors,
    }),
    HttpApiEndpoint.post("completeChatOAuth", "/chat/connect/complete/:provider", {
      params,
      payload: ChatOAuthCompletion,
      success: Schema.Struct({ redirectTo: Schema.String }),
      error: [...installErrors, ChatInvalidOAuthState, ChatIdentityConflict],
    }),
    HttpApiEndpoint.delete("uninstallWorkspace", "/chat/workspace/:provider/:platformWorkspaceId", {
      params: { ...params, platformWorkspaceId: PathText },
      success: Schema.Struct({ uninstalled: Schema.Boolean }),
      error: [ChatWorkspaceNotInstalled, ChatInsufficientPermissions],
    }),
    HttpApiEndpoint.post("generateWorkspaceShareLink", "/chat/workspace/share-link/:provider", {
      params,
      payload: ChatShareLinkInput,
      success: Schema.Struct({ url: Schema.String }),
      error: installErrors,
    }),
    HttpApiEndpoint.get("getChatConnectionStatus", "/chat/status/:provider", { params, success: ChatConnectionStatus }),
    HttpApiEndpoint.get("getChatDeliverySettings", "/chat/delivery-settings/:provider", {
      params,
      success: ChatDeliverySettings,
      error: ChatUserNotConnected,
    }),
    HttpApiEndpoint.put("updateChatDeliverySettings", "/chat/delivery-settings/:provider", {
      params,
      payload: ChatDeliverySettingsInput,
      success: ChatDeliverySettings,
      error: [InvalidDeliverySettings, InvalidDestination, ChatUserNotConnected],
    }),
    HttpApiEndpoint.post("sendUserInitiatedChatMessage", "/chat/send/:provider", {
      params,
      payload: ChatSendInput,
      success: ChatDeliveryReceipt,
      error: [...workspaceErrors, ChatUserNotConnected, InvalidDestination, ChatDeliveryFailed],
    }),
    HttpApiEndpoint.get("listChatChannels", "/chat/channels/:provider", {
      params,
      query: { includeNonMember: Schema.optional(Schema.Boolean) },
      success: Schema.Array(ChatChannelListing),
      error: workspaceErrors,
    }),
    HttpApiEndpoint.post("inviteBotToChatChannel", "/chat/channels/:provider/invite", {
      params,
      payload: ChatChannelInvite,
      success: ChatChannelListing,
      error: [...workspaceErrors, InviteFailed],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
