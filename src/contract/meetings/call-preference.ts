import { Schema } from "effect"
import { readableItems } from "../common/readable-items.ts"
import { PerMeetingMode } from "../capture/recording-mode.ts"

/** How a calendar meeting will be recorded, according to all of the user's settings. */
export const MeetingCallPreference = Schema.Struct({
  calendarEventId: Schema.String,
  effectiveMode: Schema.NullOr(PerMeetingMode),
  botAutoJoins: Schema.Boolean,
  botAvailable: Schema.Boolean,
})
export type MeetingCallPreference = typeof MeetingCallPreference.Type

export const MeetingCallPreferencesResponse = Schema.Struct({ meetings: readableItems(MeetingCallPreference) })
export type MeetingCallPreferencesResponse = typeof MeetingCallPreferencesResponse.Type
