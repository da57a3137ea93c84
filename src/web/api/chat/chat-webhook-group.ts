import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { apiError } from "../common/api-error.ts"
import { ChatProvider } from "./chat-connection.ts"

export class ChatInvalidEvent extends apiError<ChatInvalidEvent>()("ChatInvalidEvent", 400) {}

/** Called by Slack, and not part of any client. */
export class ChatWebhookGroup extends HttpApiGroup.make("chatWebhook").add(
  HttpApiEndpoint.post("chatEventWebhook", "/chat/events/:provider", {
    params: { provider: ChatProvider },
    payload: Schema.Json,
    success: Schema.Json,
    error: ChatInvalidEvent,
  }),
) {}
