import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { OkResponse } from "../common/answers.ts"
import { apiError } from "../common/api-error.ts"

/** Has status 200, because the provider would resend a refused notification again and again. */
export class WatchNotificationInvalid extends apiError<WatchNotificationInvalid>()("WatchNotificationInvalid", 200) {}

export class WatchNotificationNotRecorded extends apiError<WatchNotificationNotRecorded>()(
  "WatchNotificationNotRecorded",
  503,
) {}

/** Called by the calendar providers, and not part of any client. */
export class CalendarWebhookGroup extends HttpApiGroup.make("calendarWebhook").add(
  HttpApiEndpoint.post("calendarWebhook", "/webhooks/calendar", {
    headers: {
      "x-goog-channel-id": Schema.optionalKey(Schema.String),
      "x-goog-resource-id": Schema.optionalKey(Schema.String),
      "x-goog-resource-state": Schema.optionalKey(Schema.String),
      "x-goog-channel-token": Schema.optionalKey(Schema.String),
      "x-goog-channel-expiration": Schema.optionalKey(Schema.String),
      "x-goog-message-number": Schema.optionalKey(Schema.String),
      "x-goog-resource-uri": Schema.optionalKey(Schema.String),
    },
    success: OkResponse,
    error: WatchNotificationNotRecorded,
  }),
  HttpApiEndpoint.post("microsoftCalendarWebhook", "/webhooks/calendar/microsoft", {
    success: Schema.String.pipe(HttpApiSchema.asText()),
  }),
) {}
