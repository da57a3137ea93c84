import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { apiError } from "../common/api-error.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import { taggedEventStream, withSseEvents } from "../streams/event-stream.ts"
import { SessionEvent } from "#contract/session/session-event.ts"
import { sessionEventRegistry } from "./session-event.ts"

export class NotOrganizationMember extends apiError<NotOrganizationMember>()("NotOrganizationMember", 403) {}

const AnySessionEvent = Schema.Union([sessionEventRegistry.user, sessionEventRegistry.organization])

export class SessionEventsGroup extends HttpApiGroup.make("sessionEvents")
  .add(
    withSseEvents(
      HttpApiEndpoint.get("streamSessionEvents", "/session-events/stream", {
        success: taggedEventStream(SessionEvent),
      }),
      SessionEvent,
    ),
    withSseEvents(
      HttpApiEndpoint.get("streamOrganizationSessionEvents", "/session-events/organizations/:organizationId/stream", {
        params: { organizationId: PathText },
        success: taggedEventStream(AnySessionEvent),
        error: NotOrganizationMember,
      }),
      AnySessionEvent,
    ),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
