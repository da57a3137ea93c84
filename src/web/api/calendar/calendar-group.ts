import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { readableItems } from "#contract/common/readable-items.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import { taggedEventStream, withSseEvents } from "../streams/event-stream.ts"
import {
  CalendarNotConnected,
  CalendarUnavailable,
  MeetingNotFound,
  MeetingNotRepresentable,
} from "./calendar-errors.ts"
import { CalendarMeeting, CalendarStreamEvent, TimeRangeParams } from "./calendar-meeting.ts"

export class CalendarGroup extends HttpApiGroup.make("calendar")
  .add(
    HttpApiEndpoint.get("getUpcomingMeetings", "/calendar/meetings", {
      query: TimeRangeParams,
      success: Schema.Struct({ meetings: readableItems(CalendarMeeting) }),
      error: [CalendarNotConnected, CalendarUnavailable],
    }),
    HttpApiEndpoint.get("getMeetingDetails", "/calendar/meetings/:meetingId", {
      params: { meetingId: PathText },
      success: CalendarMeeting,
      error: [CalendarNotConnected, CalendarUnavailable, MeetingNotFound, MeetingNotRepresentable],
    }),
    HttpApiEndpoint.post("syncCalendar", "/calendar/sync", {
      success: Schema.Struct({ watchCreated: Schema.Boolean }),
      error: CalendarNotConnected,
    }),
    withSseEvents(
      HttpApiEndpoint.get("subscribeCalendarEvents", "/calendar/events/stream", {
        success: taggedEventStream(CalendarStreamEvent),
      }),
      CalendarStreamEvent,
    ),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
