import { Schema } from "effect"
import { textUpTo, UuidText } from "#contract/common/field-kinds.ts"
import { turnOptions } from "../threads/message-input.ts"

export const VoiceSpeaker = Schema.Literals(["user", "agent"])
export type VoiceSpeaker = typeof VoiceSpeaker.Type

export const StartVoiceRequest = Schema.Struct({
  threadId: UuidText,
  userTimezone: turnOptions.userTimezone,
  userLocale: turnOptions.userLocale,
})
export type StartVoiceRequest = typeof StartVoiceRequest.Type

export const StartVoiceResponse = Schema.Struct({
  room: Schema.Struct({
    id: Schema.String,
    threadId: Schema.String,
    livekitRoomName: Schema.String,
    status: Schema.String,
    createdAt: Schema.String,
  }),
  /** The user's credential for the media room. Never logged or shown. */
  token: Schema.Struct({ token: Schema.String, roomId: Schema.String, expiresAt: Schema.String }),
  livekitUrl: Schema.String,
})
export type StartVoiceResponse = typeof StartVoiceResponse.Type

export const VoiceStatusOk = Schema.Struct({ status: Schema.Literal("ok") })
export type VoiceStatusOk = typeof VoiceStatusOk.Type

export const VoiceControlRequest = Schema.Struct({
  signal: Schema.Literals(["interrupt", "silent_mode_on", "silent_mode_off"]),
})
export type VoiceControlRequest = typeof VoiceControlRequest.Type

export const VoiceReplyRequest = Schema.Struct({ userInput: textUpTo(4000) })
export type VoiceReplyRequest = typeof VoiceReplyRequest.Type

/** A segment of a room's transcript, as its event stream sends it. */
export const VoiceEvent = Schema.Struct({
  speaker: VoiceSpeaker,
  text: textUpTo(10_000),
  isFinal: Schema.Boolean,
  timestamp: textUpTo(64),
})
export type VoiceEvent = typeof VoiceEvent.Type

export const VoiceTranscriptIngest = Schema.Struct({
  speaker: VoiceSpeaker,
  text: Schema.String,
  isFinal: Schema.Boolean,
  sessionId: Schema.String,
  participantName: Schema.String,
})
export type VoiceTranscriptIngest = typeof VoiceTranscriptIngest.Type
