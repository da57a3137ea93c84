/*
 * Defines the stored meeting session and the events that mark its start and end. The events come
 * in two pairs: the source session events know only the id given by the source, while the meeting
 * events also carry a MeetingSessionId. Both pairs are built from the same field groups, so a
 * start and an end can be matched on sourceSessionId and source.
 */
import { Schema } from "effect"
import { NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { OrganizationId, ThreadId, UserId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"
import { MeetingSessionId, MeetingSessionResponse, MeetingSessionSource } from "../../calls/meeting-session.ts"

/**
 * Start and end are dates here but text in the events, so a handler has to parse them before it
 * writes a session. A null endedAt is accepted.
 */
export const MeetingSession = Schema.Struct({
  ...MeetingSessionResponse.fields,
  userId: UserId,
  organizationId: OrganizationId,
  threadId: ThreadId,
  startedAt: Schema.Date,
  endedAt: Schema.NullOr(Schema.Date),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type MeetingSession = typeof MeetingSession.Type

const call = {
  sourceSessionId: Schema.String,
  source: MeetingSessionSource,
  userId: UserId,
  organizationId: OrganizationId,
  threadId: ThreadId,
  meetingPlatform: NullableText,
}
const started = { ...call, meetingTitle: NullableText, meetingLink: NullableText, startedAt: Schema.String }
const ended = { ...call, endedAt: Schema.String }

export const MeetingStartedEvent = Schema.Struct({ sessionId: MeetingSessionId, ...started })
export type MeetingStartedEvent = typeof MeetingStartedEvent.Type

export const MeetingEndedEvent = Schema.Struct({ sessionId: MeetingSessionId, ...ended })
export type MeetingEndedEvent = typeof MeetingEndedEvent.Type

export const SourceSessionStartedEvent = Schema.Struct({
  ...started,
  recordingStartedAt: nullWhenAbsent(Schema.String),
})
export type SourceSessionStartedEvent = typeof SourceSessionStartedEvent.Type

/**
 * The title and link can come with the end of a source session too, while MeetingEndedEvent has no
 * place for them.
 */
export const SourceSessionEndedEvent = Schema.Struct({
  ...ended,
  meetingTitle: nullWhenAbsent(Schema.String),
  meetingLink: nullWhenAbsent(Schema.String),
})
export type SourceSessionEndedEvent = typeof SourceSessionEndedEvent.Type

export class SubscriptionFailed extends internalError<SubscriptionFailed>()("SubscriptionFailed") {}

export class PublishFailed extends internalError<PublishFailed>()("PublishFailed") {}

export class ProjectionWriteFailed extends internalError<ProjectionWriteFailed>()("ProjectionWriteFailed") {}
