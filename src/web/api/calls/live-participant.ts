import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"

export const SpeakerRole = Schema.Literals(["seller", "buyer", "other", "unknown"])
export type SpeakerRole = typeof SpeakerRole.Type

export const LiveParticipant = Schema.Struct({
  providerId: Schema.Finite,
  name: NullableText,
  isHost: Schema.Boolean,
  email: NullableText,
  role: SpeakerRole,
  platform: NullableText,
  status: Schema.Literals(["active", "departed"]),
})
export type LiveParticipant = typeof LiveParticipant.Type

/** One event of a session's participants stream. */
export const ParticipantEventMessage = Schema.Struct({
  organizationId: Schema.String,
  botSessionId: Schema.String,
  eventType: Schema.Literals(["join", "leave", "update"]),
  participant: LiveParticipant,
  timestamp: Schema.String,
})
export type ParticipantEventMessage = typeof ParticipantEventMessage.Type
