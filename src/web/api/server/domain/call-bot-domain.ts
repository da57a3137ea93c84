/*
 * Models a bot in a call from the request to the finished transcript. Join and creation parameters
 * lead to a session, a bot instance points to its session, and a transcript points to both. A
 * scheduled bot is a separate record that can name a provider bot and a session. Metadata sent
 * along with a bot comes back in lifecycle events, which ties a report to its owner. The records
 * share their owner and storage fields through spread objects, so a change to one of those objects
 * reaches several schemas.
 */
import { Schema } from "effect"
import { ResolvedCallUnmatched } from "#contract/meetings/call-resolution.ts"
import { defaulted, NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import {
  BotInstanceId,
  BotSessionId,
  BotTranscriptId,
  OrganizationId,
  ProviderBotId,
  ProviderRecordingId,
  ProviderTranscriptId,
  ThreadId,
  UserId,
  WorkspaceId,
} from "#contract/common/identifiers.ts"
import { MeetingPlatform } from "#contract/meetings/meeting-platform.ts"
import { internalError } from "../../common/api-error.ts"
import { AutoJoinMode } from "../../calls/auto-join.ts"
import { BotSessionStatus, ProviderRemovalState } from "../../calls/bot-session.ts"
import { LiveParticipant } from "../../calls/live-participant.ts"

export const ScheduledBotId = Schema.String.pipe(Schema.brand("ScheduledBotId"))
export type ScheduledBotId = typeof ScheduledBotId.Type

/** The placeholder id for an upload by the desktop app, which has no bot. */
export const SDK_UPLOAD_PROVIDER_BOT_ID = ProviderBotId.make("sdk-upload-no-bot")

/**
 * "ended" and "completed" are separate states, just as `callEndedAt` and `doneAt` are separate
 * times. Code that waits for the end of the work must not treat them as one.
 */
export const BotInstanceStatus = Schema.Literals([
  "created",
  "joining",
  "recording",
  "ended",
  "failed",
  "completed",
  "cancelled",
])
export type BotInstanceStatus = typeof BotInstanceStatus.Type

export const RemovalOrigin = Schema.Literals(["user", "system"])
export type RemovalOrigin = typeof RemovalOrigin.Type

/**
 * The status isn't tied to the nullable ids of ScheduledBot: the schema accepts "realized" with a
 * null `sessionId`, so check the id itself before using it.
 */
export const ScheduledBotStatus = Schema.Literals(["pending", "synced", "realized", "cancelled", "failed"])
export type ScheduledBotStatus = typeof ScheduledBotStatus.Type

export const BotTranscriptStatus = Schema.Literals(["pending", "completed", "failed"])
export type BotTranscriptStatus = typeof BotTranscriptStatus.Type

/**
 * BotLifecycleEvent has `eventType` as free text, not as one of these kinds. An unknown type
 * therefore decodes there and must be narrowed before it is handled as a BotLifecycleKind.
 */
export const BotLifecycleKind = Schema.Literals([
  "bot_joining",
  "bot_recording",
  "bot_call_ended",
  "bot_failed",
  "bot_completed",
  "recording_ready",
  "transcript_ready",
  "transcript_realtime",
  "consent_event",
])
export type BotLifecycleKind = typeof BotLifecycleKind.Type

const owner = { userId: UserId, organizationId: OrganizationId }
/**
 * `organizationId` is in `owner` too. A schema that spreads both gets the key once, with the same
 * type. BotInstance and BotTranscript spread just this object, so they have no `userId`; their
 * `sessionId` leads to the session that has it.
 */
const stored = { organizationId: OrganizationId, createdAt: Schema.Date, updatedAt: Schema.Date }

/**
 * BotSession spreads these fields, so a field added here becomes part of the stored session as
 * well.
 */
export const CreateSessionParams = Schema.Struct({
  ...owner,
  meetingLink: Schema.String,
  threadId: ThreadId,
  botDisplayName: Schema.String,
  scheduledAt: Schema.NullOr(Schema.Date),
  meetingTitle: NullableText,
})
export type CreateSessionParams = typeof CreateSessionParams.Type

/**
 * `participants` has an empty list as its default, so readers get a list rather than a missing
 * value. `startedAt` is required, while `endedAt` may be null.
 */
export const BotSession = Schema.Struct({
  id: BotSessionId,
  ...CreateSessionParams.fields,
  meetingPlatform: MeetingPlatform,
  status: BotSessionStatus,
  startedAt: Schema.Date,
  endedAt: Schema.NullOr(Schema.Date),
  participants: defaulted(Schema.Array(LiveParticipant), []),
  ...stored,
})
export type BotSession = typeof BotSession.Type

/**
 * `threadId` may be null here but not in CreateSessionParams, so a thread must be settled, from
 * `fallbackThreadId` or otherwise, before a session is created.
 */
export const JoinCallParams = Schema.Struct({
  ...owner,
  meetingLink: Schema.String,
  threadId: Schema.NullOr(ThreadId),
  fallbackThreadId: nullWhenAbsent(ThreadId),
  title: nullWhenAbsent(Schema.String),
  workspaceId: nullWhenAbsent(WorkspaceId),
  previousSessionId: nullWhenAbsent(BotSessionId),
})
export type JoinCallParams = typeof JoinCallParams.Type

export const CreateScheduledBotParams = Schema.Struct({
  ...owner,
  meetingLink: Schema.String,
  meetingPlatform: MeetingPlatform,
  meetingTitle: NullableText,
  calendarEventId: NullableText,
  scheduledAt: Schema.Date,
  botDisplayName: Schema.String,
})
export type CreateScheduledBotParams = typeof CreateScheduledBotParams.Type

/**
 * `providerBotId` and `sessionId` can be null, because this record can exist without a bot at the
 * vendor or a session.
 */
export const ScheduledBot = Schema.Struct({
  id: ScheduledBotId,
  ...CreateScheduledBotParams.fields,
  providerBotId: Schema.NullOr(ProviderBotId),
  status: ScheduledBotStatus,
  sessionId: Schema.NullOr(BotSessionId),
  ...stored,
})
export type ScheduledBot = typeof ScheduledBot.Type

/**
 * The times are independent: any of them can be null while a later one is set, so don't infer a
 * skipped stage from its neighbours. BotInstance spreads them, so they sit directly on the
 * instance.
 */
export const BotInstanceTimestamps = Schema.Struct({
  joiningCallAt: Schema.NullOr(Schema.Date),
  inCallNotRecordingAt: Schema.NullOr(Schema.Date),
  inCallRecordingAt: Schema.NullOr(Schema.Date),
  callEndedAt: Schema.NullOr(Schema.Date),
  doneAt: Schema.NullOr(Schema.Date),
  recordingDoneAt: Schema.NullOr(Schema.Date),
})
export type BotInstanceTimestamps = typeof BotInstanceTimestamps.Type

/** One bot of the vendor in one call. */
export const BotInstance = Schema.Struct({
  id: BotInstanceId,
  sessionId: BotSessionId,
  providerBotId: ProviderBotId,
  providerRecordingId: Schema.NullOr(ProviderRecordingId),
  status: BotInstanceStatus,
  ...BotInstanceTimestamps.fields,
  failureReason: NullableText,
  failureMessage: NullableText,
  endSubCode: Schema.optionalKey(NullableText),
  providerRemovalState: Schema.optionalKey(Schema.NullOr(ProviderRemovalState)),
  providerRemovalCheckedAt: Schema.optionalKey(Schema.NullOr(Schema.Date)),
  removalOrigin: Schema.optionalKey(Schema.NullOr(RemovalOrigin)),
  ...stored,
})
/**
 * The fields that are both optional and nullable have three states. For `removalOrigin` these are
 * a missing key, null, and "user" or "system". A check against null alone lets the missing key
 * through.
 */
export type BotInstance = typeof BotInstance.Type

/**
 * `transcriptData` is unchecked JSON. `providerTranscriptId` can be null here, but
 * TranscribedSession requires one, so test it before building that.
 */
export const BotTranscript = Schema.Struct({
  id: BotTranscriptId,
  botInstanceId: BotInstanceId,
  sessionId: BotSessionId,
  status: BotTranscriptStatus,
  providerTranscriptId: Schema.NullOr(ProviderTranscriptId),
  transcriptData: Schema.Json,
  ...stored,
})
export type BotTranscript = typeof BotTranscript.Type

/**
 * Shared by both kinds of metadata so that a returned report shows whose it is and which
 * environment and base URL it was created with. Either of the last two may be null.
 */
const deployment = { ...owner, environment: NullableText, publicBaseUrl: NullableText }

/** Sent to the vendor, which returns it with every report. */
export const BotMetadata = Schema.Union([
  Schema.TaggedStruct("bot", {
    ...deployment,
    meetingUrl: Schema.String,
    transcriptProvider: defaulted(Schema.String, "recallai_streaming"),
  }),
  Schema.TaggedStruct("sdk_upload", deployment),
])
/**
 * Metadata sent before a change to this schema can come back after it. A new required field would
 * make such reports fail to decode, so give it a default, as `transcriptProvider` has.
 */
export type BotMetadata = typeof BotMetadata.Type

/**
 * `joinAt` may be left out but not be null. A session's `scheduledAt` may be null, so when passing
 * it on, drop the key instead of copying the null.
 */
export const CreateBotParams = Schema.Struct({
  meetingLink: Schema.String,
  botDisplayName: Schema.String,
  metadata: Schema.optionalKey(BotMetadata),
  joinAt: Schema.optionalKey(Schema.Date),
})
export type CreateBotParams = typeof CreateBotParams.Type

/**
 * There is no `meetingLink`, so a bot can't be moved to another call with this. A missing key
 * differs from null, which is rejected, and an empty object passes.
 */
export const UpdateBotParams = Schema.Struct({
  botDisplayName: Schema.optionalKey(Schema.String),
  metadata: Schema.optionalKey(BotMetadata),
  joinAt: Schema.optionalKey(Schema.Date),
  refreshVideoOutput: Schema.optionalKey(Schema.Boolean),
})
export type UpdateBotParams = typeof UpdateBotParams.Type

/**
 * `data` mixes snake_case and camelCase keys, so copy the names exactly. `data` and `bot_metadata`
 * inside it can both be null, so finding the owner takes two checks. `timestamp` is a Date, but
 * `updated_at` is text.
 */
export const BotLifecycleEvent = Schema.Struct({
  eventType: Schema.String,
  providerBotId: ProviderBotId,
  timestamp: Schema.Date,
  data: Schema.NullOr(
    Schema.Struct({
      code: Schema.String,
      sub_code: NullableText,
      updated_at: Schema.String,
      bot_metadata: Schema.NullOr(BotMetadata),
      recording_id: Schema.optionalKey(Schema.String),
      transcript_id: Schema.optionalKey(Schema.String),
      transcript_provider: Schema.optionalKey(Schema.String),
      sdk_upload_id: Schema.optionalKey(Schema.String),
      reason: Schema.optionalKey(Schema.String),
      message: Schema.optionalKey(Schema.String),
      transcriptData: Schema.optionalKey(Schema.Json),
    }),
  ),
})
export type BotLifecycleEvent = typeof BotLifecycleEvent.Type

export const AutoJoinPreference = Schema.Struct({ ...owner, mode: AutoJoinMode, updatedAt: Schema.Date })
export type AutoJoinPreference = typeof AutoJoinPreference.Type

/**
 * Tests for "off" instead of listing the active modes, so a mode added to AutoJoinMode counts as
 * enabled unless this changes. It takes just `mode`, so callers don't need a whole preference.
 */
export const isAutoJoinEnabled = ({ mode }: Pick<AutoJoinPreference, "mode">): boolean => mode !== "off"

/** The backend's match of a call to a calendar event. */
export const CallMatchOutcome = Schema.Union([
  Schema.TaggedStruct("matched", {
    calendarEventId: Schema.String,
    seriesId: NullableText,
    meetingTitle: Schema.String,
    meetingLink: NullableText,
    matchedBy: Schema.Literals(["zoom_title", "link", "recall_title", "single_meeting"]),
  }),
  ResolvedCallUnmatched,
  Schema.TaggedStruct("undetermined", { reason: Schema.Literals(["calendar_unavailable", "timeout"]) }),
])
/**
 * Keep "undetermined" apart from the unmatched result: it means that the calendar was unavailable
 * or the time ran out, so it says nothing about whether a matching event exists.
 */
export type CallMatchOutcome = typeof CallMatchOutcome.Type

/**
 * `botSessionId` is the `id` of a BotSession. `meetingPlatform` is plain text here, so narrow it
 * before passing it where a MeetingPlatform is needed.
 */
export const RecordedSession = Schema.Struct({
  botSessionId: BotSessionId,
  ...owner,
  threadId: ThreadId,
  meetingPlatform: Schema.String,
})
export type RecordedSession = typeof RecordedSession.Type

/**
 * Both added ids are required, so a session whose transcript has no provider id yet can't be
 * expressed as one.
 */
export const TranscribedSession = Schema.Struct({
  ...RecordedSession.fields,
  providerBotId: ProviderBotId,
  transcriptId: ProviderTranscriptId,
})
export type TranscribedSession = typeof TranscribedSession.Type

/**
 * `sdkUploadId` may be left out, as `sdk_upload_id` may be in the event data, so don't rely on it
 * when logging or matching.
 */
export class RecordingArtifactWithoutBotIgnored extends Schema.TaggedError<RecordingArtifactWithoutBotIgnored>()(
  "RecordingArtifactWithoutBotIgnored",
  { eventType: Schema.String, sdkUploadId: Schema.optionalKey(Schema.String) },
) {}

export class DataRetrievalFailed extends internalError<DataRetrievalFailed>()("DataRetrievalFailed") {}
