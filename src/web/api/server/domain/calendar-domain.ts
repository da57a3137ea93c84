/*
 * Describes calendar data as the backend holds it, along with the events, settings and errors
 * around it. Meetings and participants extend the shared calendar schemas, and cancellations have
 * a smaller record of their own. Change, refresh and disconnect messages carry an owner and a
 * provider, and a pending removal repeats the loss generation of a connection. The watch settings
 * give the base URLs for notifications, and the errors cover watches, occurrences and clean-up,
 * some of them with an HTTP status.
 */
import { Config, Schema } from "effect"
import { defaulted, NullableText, nullWhenAbsent, UuidText } from "#contract/common/field-kinds.ts"
import { apiError } from "../../common/api-error.ts"
import { Availability, CalendarMeeting, CalendarParticipant, ResponseStatus } from "../../calendar/calendar-meeting.ts"
import { CalendarProvider } from "../../calendar/calendar-provider.ts"

/**
 * The brand exists in the types alone; at run time the id is a plain string. It keeps an
 * occurrence id from being passed where a CalendarWatchId is expected.
 */
export const CalendarOccurrenceId = UuidText.pipe(Schema.brand("CalendarOccurrenceId"))
export type CalendarOccurrenceId = typeof CalendarOccurrenceId.Type

export const CalendarWatchId = Schema.String.pipe(Schema.brand("CalendarWatchId"))
export type CalendarWatchId = typeof CalendarWatchId.Type

/** The number of times that a connection was lost. */
export const LossGeneration = Schema.Finite.pipe(Schema.brand("LossGeneration"))
export type LossGeneration = typeof LossGeneration.Type

/**
 * A missing `optional` differs from false here. OccurrenceAttendee requires the flag, so a
 * conversion to it must choose a value.
 */
export const Participant = Schema.Struct({
  ...CalendarParticipant.fields,
  optional: Schema.optionalKey(Schema.Boolean),
})
export type Participant = typeof Participant.Type

export const MeetingOrganizer = Schema.Struct({ email: NullableText, name: NullableText })
export type MeetingOrganizer = typeof MeetingOrganizer.Type

/**
 * Unlike MeetingOrganizer, this needs an email, so a meeting's organizer with a null email can't
 * be used as one without a check.
 */
export const Organizer = Schema.Struct({ email: Schema.String, name: NullableText })
export type Organizer = typeof Organizer.Type

/**
 * The fields after the spread replace shared ones of the same name, so the spread must stay first.
 * `originalStartTime` remains text while `startTime` is a Date; parse it before comparing the two.
 */
export const Meeting = Schema.Struct({
  ...CalendarMeeting.fields,
  startTime: Schema.Date,
  endTime: Schema.Date,
  participants: Schema.Array(Participant),
  seriesId: NullableText,
  iCalUID: NullableText,
  originalStartTime: NullableText,
  organizedByUser: nullWhenAbsent(Schema.Boolean),
  organizer: nullWhenAbsent(MeetingOrganizer),
  userResponseStatus: nullWhenAbsent(ResponseStatus),
  webLink: nullWhenAbsent(Schema.String),
  providerCreatedAt: nullWhenAbsent(Schema.Date),
  providerUpdatedAt: nullWhenAbsent(Schema.Date),
  visibility: nullWhenAbsent(Schema.Literals(["normal", "private"])),
  availability: nullWhenAbsent(Availability),
})
export type Meeting = typeof Meeting.Type

export const OccurrenceAttendee = Schema.Struct({
  email: Schema.String,
  name: NullableText,
  responseStatus: ResponseStatus,
  organizer: Schema.Boolean,
  self: Schema.Boolean,
  optional: Schema.Boolean,
  resource: Schema.Boolean,
})
export type OccurrenceAttendee = typeof OccurrenceAttendee.Type

/**
 * Has identifiers but no start or end, so code that needs the times of a cancelled meeting must
 * get them elsewhere.
 */
export const CancelledEvent = Schema.Struct({
  id: Schema.String,
  seriesId: NullableText,
  originalStartTime: NullableText,
  iCalUID: NullableText,
})
export type CancelledEvent = typeof CancelledEvent.Type

/**
 * The order isn't checked: a range whose start is later than its end passes, so the caller must
 * keep them in order.
 */
export const TimeRange = Schema.Struct({ start: Schema.Date, end: Schema.Date })
export type TimeRange = typeof TimeRange.Type

/**
 * These ids are unbranded strings, so they don't fit a parameter of type UserId or OrganizationId
 * without conversion.
 */
const owner = { userId: Schema.String, organizationId: Schema.String }

/**
 * `outcome` has "observed" as its default, so a sender that means "unavailable" must say so.
 * `provider` and the times are plain text, so their format isn't checked here.
 */
export const CalendarChangedEvent = Schema.Struct({
  ...owner,
  provider: Schema.String,
  timestamp: Schema.String,
  outcome: defaulted(Schema.Literals(["observed", "unavailable"]), "observed"),
  observedThrough: nullWhenAbsent(Schema.String),
})
export type CalendarChangedEvent = typeof CalendarChangedEvent.Type

export const CalendarRefreshRequest = Schema.Struct({
  ...owner,
  provider: Schema.String,
  reason: Schema.Literals(["notification", "connected"]),
  requestedAt: Schema.String,
})
export type CalendarRefreshRequest = typeof CalendarRefreshRequest.Type

/**
 * TaggedStruct adds a `_tag` field, which the two messages above don't have. `generation` is a
 * bare number here and has to be branded as LossGeneration before it goes into a PendingRemoval.
 */
export const CalendarDisconnected = Schema.TaggedStruct("CalendarDisconnected", {
  ...owner,
  provider: CalendarProvider,
  timestamp: Schema.String,
  generation: Schema.Finite,
})
export type CalendarDisconnected = typeof CalendarDisconnected.Type

export const PendingRemoval = Schema.Struct({
  ...owner,
  provider: CalendarProvider,
  generation: LossGeneration,
  requestedAt: Schema.Date,
})
export type PendingRemoval = typeof PendingRemoval.Type

/**
 * A constant of its own because CalendarWatchConfig uses it twice: as a field and as the fallback
 * for `originBaseUrl`. With TAVREL_WEBHOOK_PUBLIC_BASE_URL set and TAVREL_ORIGIN_BASE_URL missing,
 * both fields hold the same URL.
 */
const publicBaseUrl = Config.String("TAVREL_WEBHOOK_PUBLIC_BASE_URL").pipe(Config.withDefault(""))

/** Where the calendar providers send their notifications. */
export const CalendarWatchConfig = Config.all({
  publicBaseUrl,
  originBaseUrl: Config.String("TAVREL_ORIGIN_BASE_URL").pipe(Config.orElse(() => publicBaseUrl)),
})

/**
 * Declared without apiError because it carries the occurrence id; the third argument sets the 404
 * status.
 */
export class OccurrenceNotFound extends Schema.TaggedError<OccurrenceNotFound>()(
  "OccurrenceNotFound",
  { occurrenceId: CalendarOccurrenceId },
  { httpApiStatus: 404 },
) {}

export class WatchCreationFailed extends apiError<WatchCreationFailed>()("WatchCreationFailed", 500) {}

export class WatchRenewalFailed extends apiError<WatchRenewalFailed>()("WatchRenewalFailed", 500) {}

export class WatchDeletionFailed extends apiError<WatchDeletionFailed>()("WatchDeletionFailed", 500) {}

/**
 * A 409 rather than the 500 of the other watch errors, so a client can tell a conflict from a
 * failed operation.
 */
export class WatchHeldByAnotherDeployment extends apiError<WatchHeldByAnotherDeployment>()(
  "WatchHeldByAnotherDeployment",
  409,
) {}

/**
 * `cause` accepts any thrown value, not just an Error, so the original failure can be passed on as
 * it was caught.
 */
export class CalendarContentScrubFailed extends Schema.TaggedError<CalendarContentScrubFailed>()(
  "CalendarContentScrubFailed",
  { message: Schema.String, cause: Schema.Defect() },
) {}

export class CalendarDerivedEventsCancellationFailed extends Schema.TaggedError<CalendarDerivedEventsCancellationFailed>()(
  "CalendarDerivedEventsCancellationFailed",
  { message: Schema.String, cause: Schema.Defect() },
) {}
