import { Context, Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiMiddleware } from "effect/http-api"
import { OkResponse } from "../common/answers.ts"
import { apiError } from "../common/api-error.ts"

export class WebhookVerificationFailed extends apiError<WebhookVerificationFailed>()(
  "WebhookVerificationFailed",
  401,
) {}

export class WebhookPayloadInvalid extends apiError<WebhookPayloadInvalid>()("WebhookPayloadInvalid", 422) {}

/** Has status 503, so that the vendor sends the report again. */
export class InstanceNotFound extends Schema.TaggedError<InstanceNotFound>()(
  "InstanceNotFound",
  { providerBotId: Schema.String, message: Schema.String },
  { httpApiStatus: 503 },
) {}

/** The raw body, whose signature has been verified. */
export class VerifiedWebhookBody extends Context.Service<VerifiedWebhookBody, string>()(
  "orvo/api/VerifiedWebhookBody",
) {}

export class WebhookVerification extends HttpApiMiddleware.Service<
  WebhookVerification,
  { provides: VerifiedWebhookBody }
>()("orvo/api/WebhookVerification", { error: WebhookVerificationFailed }) {}

export class RealtimeWebhookVerification extends HttpApiMiddleware.Service<
  RealtimeWebhookVerification,
  { provides: VerifiedWebhookBody }
>()("orvo/api/RealtimeWebhookVerification", { error: WebhookVerificationFailed }) {}

/** Called by the recording vendor, and not part of any client. */
export class CallBotsWebhookGroup extends HttpApiGroup.make("callBotsWebhook").add(
  HttpApiEndpoint.post("callBotWebhook", "/webhooks/call-bots", { success: OkResponse }).middleware(
    WebhookVerification,
  ),
  HttpApiEndpoint.post("callBotRealtimeWebhook", "/webhooks/call-bots/realtime", {
    success: OkResponse,
    error: [WebhookPayloadInvalid, InstanceNotFound],
  }).middleware(RealtimeWebhookVerification),
) {}
