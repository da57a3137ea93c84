import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX, Authorization } from "./authorization.ts"

const ResponseStatus = Schema.Literals(["accepted", "declined", "tentative", "needsAction"])

export const CalendarMeeting = Schema.Struct({
  id: Schema.String,
  title: Schema.String,
  startTime: Schema.String,
  endTime: Schema.String,
  meetingLink: Schema.NullOr(Schema.String),
  participants: Schema.Array(
    Schema.Struct({
      email: Schema.String,
      name: Schema.NullOr(Schema.String),
      responseStatus: ResponseStatus,
      resource: Schema.optionalKey(Schema.Boolean),
      self: Schema.optionalKey(Schema.Boolean),
    }),
  ),
  location: Schema.NullOr(Schema.String),
  description: Schema.NullOr(Schema.String),
  isAllDay: Schema.Boolean,
  seriesId: Schema.NullOr(Schema.String),
  availability: Schema.optionalKey(Schema.Literals(["busy", "free"])),
})
export type CalendarMeeting = typeof CalendarMeeting.Type

export class CalendarGroup extends HttpApiGroup.make("calendar")
  .add(
    HttpApiEndpoint.get("getUpcomingMeetings", "/calendar/meetings", {
      query: { start: Schema.optional(Schema.String), end: Schema.optional(Schema.String) },
      success: Schema.Struct({ meetings: Schema.Array(CalendarMeeting) }),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
