/*
 * Declares the schemas for voice rooms, the tokens that admit someone to them, the agent sent into
 * them, and the events and control signals they produce. VoiceRoomId links these records, and
 * starting a voice session returns the room together with its token and the server's URL.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { OrganizationId, ThreadId, UserId } from "#contract/common/identifiers.ts"
import { VoiceControlRequest, VoiceSpeaker } from "../../voice/voice.ts"

// The backend's own records of voice rooms. No endpoint carries them.

export const VoiceRoomId = Schema.String.pipe(Schema.brand("VoiceRoomId"))
export type VoiceRoomId = typeof VoiceRoomId.Type

/**
 * Spread into both VoiceRoom and AgentConfig, so a change here alters both.
 */
const membership = { organizationId: OrganizationId, threadId: ThreadId, userId: UserId }

/**
 * `status` and `endedAt` are checked separately, so whoever ends a room must set both.
 */
export const VoiceRoom = Schema.Struct({
  id: VoiceRoomId,
  ...membership,
  livekitRoomName: Schema.String,
  status: Schema.Literals(["active", "ended"]),
  createdAt: Schema.Date,
  endedAt: Schema.NullOr(Schema.Date),
})
export type VoiceRoom = typeof VoiceRoom.Type

export const RoomToken = Schema.Struct({ token: Schema.String, roomId: VoiceRoomId, expiresAt: Schema.Date })
export type RoomToken = typeof RoomToken.Type

/** The configuration that a voice agent gets when it is sent into a room. */
export const AgentConfig = Schema.Struct({
  roomId: VoiceRoomId,
  livekitRoomName: Schema.String,
  ...membership,
  workspaceId: NullableText,
  voiceId: Schema.String,
  realtimeModel: Schema.String,
  /** The agent's credential for the backend. */
  sessionToken: Schema.String,
  userTimezone: NullableText,
  userLocale: NullableText,
})
export type AgentConfig = typeof AgentConfig.Type

export const AgentHandle = Schema.Struct({ agentId: Schema.String, roomId: VoiceRoomId })
export type AgentHandle = typeof AgentHandle.Type

/**
 * The transcript module exports a TranscriptEvent too; this one is keyed by `roomId` and takes a
 * VoiceSpeaker, so check which module an import names.
 */
export const TranscriptEvent = Schema.Struct({
  roomId: VoiceRoomId,
  organizationId: OrganizationId,
  speaker: VoiceSpeaker,
  text: Schema.String,
  isFinal: Schema.Boolean,
  timestamp: Schema.Date,
})
export type TranscriptEvent = typeof TranscriptEvent.Type

/**
 * The spread comes last, so a field of the same name in VoiceControlRequest would replace `roomId`
 * or `organizationId`.
 */
export const VoiceControlSignal = Schema.Struct({
  roomId: VoiceRoomId,
  organizationId: OrganizationId,
  ...VoiceControlRequest.fields,
})
export type VoiceControlSignal = typeof VoiceControlSignal.Type

export const StartVoiceResult = Schema.Struct({ room: VoiceRoom, token: RoomToken, livekitUrl: Schema.String })
export type StartVoiceResult = typeof StartVoiceResult.Type

/**
 * `roomId` is null when the failure can't be tied to one room.
 */
export class VoiceRoomRecoveryFailed extends Schema.TaggedError<VoiceRoomRecoveryFailed>()("VoiceRoomRecoveryFailed", {
  message: Schema.String,
  roomId: Schema.NullOr(VoiceRoomId),
}) {}
