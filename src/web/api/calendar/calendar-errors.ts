import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export class CalendarNotConnected extends apiError<CalendarNotConnected>()("CalendarNotConnected", 404) {}

export class CalendarUnavailable extends apiError<CalendarUnavailable>()("CalendarUnavailable", 503) {}

export class MeetingNotFound extends apiError<MeetingNotFound>()("MeetingNotFound", 404) {}

export class CalendarAlreadyConnected extends Schema.TaggedError<CalendarAlreadyConnected>()(
  "CalendarAlreadyConnected",
  { message: Schema.String, connectedProvider: Schema.String },
  { httpApiStatus: 409 },
) {}

export class MeetingNotRepresentable extends apiError<MeetingNotRepresentable>()("MeetingNotRepresentable", 422) {}
