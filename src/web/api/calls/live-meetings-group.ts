import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { MeetingNotFound, MeetingQueryFailed, MeetingSessionResponse } from "./meeting-session.ts"

export class LiveMeetingsGroup extends HttpApiGroup.make("liveMeetings")
  .add(
    HttpApiEndpoint.get("getActiveMeeting", "/meetings/active", {
      success: Schema.NullOr(MeetingSessionResponse),
      error: MeetingQueryFailed,
    }),
    HttpApiEndpoint.get("getMeeting", "/meetings/sessions/:id", {
      params: { id: UuidText },
      success: MeetingSessionResponse,
      error: [MeetingNotFound, MeetingQueryFailed],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
