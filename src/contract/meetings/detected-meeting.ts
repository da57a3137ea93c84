import { Schema } from "effect"
import { NullableText, nullWhenAbsent } from "../common/field-kinds.ts"

/** A calendar meeting still counts as live for this long after its scheduled end. */
export const DESKTOP_CALENDAR_MATCH_GRACE_MS = 15 * 60_000

export const DetectedMeetingSource = Schema.Literals(["calendar", "app_call", "mic_activity"])
export type DetectedMeetingSource = typeof DetectedMeetingSource.Type

export const DetectedMeeting = Schema.Struct({
  source: DetectedMeetingSource,
  meetingLink: NullableText,
  title: NullableText,
  startTime: Schema.NullOr(Schema.Date),
  endTime: Schema.NullOr(Schema.Date),
  participants: Schema.Array(Schema.String),
  /** The recording SDK's id of the meeting window. */
  recallWindowId: NullableText,
  /** As the SDK names it, which is not a `CallPlatform`. */
  platform: nullWhenAbsent(Schema.String),
})
export type DetectedMeeting = typeof DetectedMeeting.Type

export const UpcomingMeeting = Schema.Struct({
  calendarEventId: Schema.String,
  title: Schema.String,
  startTime: Schema.Date,
  endTime: Schema.Date,
  meetingLink: NullableText,
  hasPendingBot: Schema.Boolean,
})
export type UpcomingMeeting = typeof UpcomingMeeting.Type
