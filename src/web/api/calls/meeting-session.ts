import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

export const MeetingSessionId = Schema.String.pipe(Schema.brand("MeetingSessionId"))
export type MeetingSessionId = typeof MeetingSessionId.Type

export const MeetingSessionSource = Schema.Literals(["bot", "desktop"])
export type MeetingSessionSource = typeof MeetingSessionSource.Type

export const MeetingSessionStatus = Schema.Literals(["active", "ended"])
export type MeetingSessionStatus = typeof MeetingSessionStatus.Type

/** A recorded call, whether a bot or the desktop app recorded it. */
export const MeetingSessionResponse = Schema.Struct({
  id: MeetingSessionId,
  /** The id of the bot session or the desktop recording session that it comes from. */
  sourceSessionId: Schema.String,
  source: MeetingSessionSource,
  userId: Schema.String,
  organizationId: Schema.String,
  threadId: Schema.String,
  meetingTitle: NullableText,
  meetingLink: NullableText,
  meetingPlatform: NullableText,
  status: MeetingSessionStatus,
  startedAt: Schema.String,
  endedAt: NullableText,
  createdAt: Schema.String,
  updatedAt: Schema.String,
})
export type MeetingSessionResponse = typeof MeetingSessionResponse.Type

export class MeetingNotFound extends apiError<MeetingNotFound>()("MeetingNotFound", 404) {}

export class MeetingQueryFailed extends apiError<MeetingQueryFailed>()("MeetingQueryFailed", 500) {}
