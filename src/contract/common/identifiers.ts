import { Schema } from "effect"

// Branded strings, so that one kind of identifier can't be passed for another.

export const ThreadId = Schema.String.pipe(Schema.brand("ThreadId"))
export type ThreadId = typeof ThreadId.Type

export const MessageId = Schema.String.pipe(Schema.brand("MessageId"))
export type MessageId = typeof MessageId.Type

export const WorkspaceId = Schema.String.pipe(Schema.brand("WorkspaceId"))
export type WorkspaceId = typeof WorkspaceId.Type

export const WorkspaceSourceId = Schema.String.pipe(Schema.brand("WorkspaceSourceId"))
export type WorkspaceSourceId = typeof WorkspaceSourceId.Type

export const OrganizationId = Schema.String.pipe(Schema.brand("OrganizationId"))
export type OrganizationId = typeof OrganizationId.Type

export const UserId = Schema.String.pipe(Schema.brand("UserId"))
export type UserId = typeof UserId.Type

export const ContentItemId = Schema.String.pipe(Schema.brand("ContentItemId"))
export type ContentItemId = typeof ContentItemId.Type

/** Names a recording session of the backend, whether a meeting bot or the desktop app records it. */
export const BotSessionId = Schema.String.pipe(Schema.brand("BotSessionId"))
export type BotSessionId = typeof BotSessionId.Type

export const CallSessionId = Schema.String.pipe(Schema.brand("CallSessionId"))
export type CallSessionId = typeof CallSessionId.Type

export const BotInstanceId = Schema.String.pipe(Schema.brand("BotInstanceId"))
export type BotInstanceId = typeof BotInstanceId.Type

export const BotTranscriptId = Schema.String.pipe(Schema.brand("BotTranscriptId"))
export type BotTranscriptId = typeof BotTranscriptId.Type

export const ProviderBotId = Schema.String.pipe(Schema.brand("ProviderBotId"))
export type ProviderBotId = typeof ProviderBotId.Type

export const ProviderTranscriptId = Schema.String.pipe(Schema.brand("ProviderTranscriptId"))
export type ProviderTranscriptId = typeof ProviderTranscriptId.Type

export const ProviderRecordingId = Schema.String.pipe(Schema.brand("ProviderRecordingId"))
export type ProviderRecordingId = typeof ProviderRecordingId.Type

export const FeedbackId = Schema.String.pipe(Schema.brand("FeedbackId"))
export type FeedbackId = typeof FeedbackId.Type

export const EvalRecordId = Schema.String.pipe(Schema.brand("EvalRecordId"))
export type EvalRecordId = typeof EvalRecordId.Type

export const ContentRecordId = Schema.String.pipe(Schema.brand("ContentRecordId"))
export type ContentRecordId = typeof ContentRecordId.Type

export const ScheduledJobId = Schema.String.pipe(Schema.brand("ScheduledJobId"))
export type ScheduledJobId = typeof ScheduledJobId.Type

export const UtteranceId = Schema.NonEmptyString.pipe(Schema.brand("UtteranceId"))
export type UtteranceId = typeof UtteranceId.Type

export const ThreadIdSchema = ThreadId
export const WorkspaceIdSchema = WorkspaceId
export const OrganizationIdSchema = OrganizationId
export const UserIdSchema = UserId
export const BotSessionIdSchema = BotSessionId
export const UtteranceIdSchema = UtteranceId
