import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { CalendarProvider } from "../calendar/calendar-provider.ts"
import { apiError } from "../common/api-error.ts"

export const SeedMeeting = Schema.Struct({
  id: Schema.String,
  title: Schema.String,
  startTime: Schema.String,
  endTime: Schema.String,
  meetingLink: Schema.optionalKey(NullableText),
  attendeeEmails: Schema.optionalKey(Schema.Array(Schema.String)),
})
export type SeedMeeting = typeof SeedMeeting.Type

export const SeedCalendar = Schema.Struct({
  provider: CalendarProvider,
  accountEmail: Schema.optionalKey(NullableText),
  meetings: Schema.Array(SeedMeeting),
})
export type SeedCalendar = typeof SeedCalendar.Type

export const SeedUserRequest = Schema.Struct({ email: Schema.String, calendar: Schema.optionalKey(SeedCalendar) })
export type SeedUserRequest = typeof SeedUserRequest.Type

export const SeedUserResponse = Schema.Struct({
  providerUserId: Schema.String,
  organizationId: Schema.String,
  userId: Schema.String,
  calendarProvider: Schema.optionalKey(NullableText),
  seededMeetingCount: Schema.optionalKey(Schema.Finite),
})
export type SeedUserResponse = typeof SeedUserResponse.Type

export class E2EEnvDisabled extends apiError<E2EEnvDisabled>()("E2EEnvDisabled", 404) {}

export class SeedUserInvalidEmail extends apiError<SeedUserInvalidEmail>()("SeedUserInvalidEmail", 400) {}
