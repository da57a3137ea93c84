import { Schema } from "effect"

const AUDIO_FRAME_MAX_BASE64_LENGTH = 262_144

/** The SDK may omit a field without a value or send it as null. */
const maybe = <S extends Schema.Top>(schema: S) => Schema.optional(Schema.NullOr(schema))

const RecallWindow = Schema.Struct({ id: Schema.String })
const RecallParticipantId = Schema.Union([Schema.Number, Schema.String])

export const RecallMeetingDetectedEvent = Schema.Struct({
  window: Schema.Struct({
    id: Schema.String,
    title: maybe(Schema.String),
    url: maybe(Schema.String),
    platform: maybe(Schema.String),
  }),
})
export type RecallMeetingDetectedEvent = typeof RecallMeetingDetectedEvent.Type

export const RecallLogEvent = Schema.Struct({
  level: Schema.Literals(["debug", "info", "warning", "error"]),
  message: Schema.String,
  subsystem: maybe(Schema.String),
  category: maybe(Schema.String),
  window_id: maybe(Schema.String),
})
export type RecallLogEvent = typeof RecallLogEvent.Type

export const RecallRecordingEvent = Schema.Struct({ window: RecallWindow })

/** Decoded separately from the event, so that a malformed flag doesn't invalidate a recording's confirmation. */
export const RecallRawMediaFlag = Schema.Struct({ rawMedia: Schema.Boolean })

export const RecallMediaCaptureStatusEvent = Schema.Struct({
  window: RecallWindow,
  type: Schema.Literals(["audio", "video"]),
  capturing: Schema.Boolean,
})

export const RecallErrorEvent = Schema.Struct({ window: Schema.optional(RecallWindow), type: Schema.String })

export const RecallPermissionStatus = Schema.Struct({ permission: Schema.String, status: Schema.String })
export type RecallPermissionStatus = typeof RecallPermissionStatus.Type

/** The kinds of "realtime-event". */
export const RecallRealtimeEvent = {
  TranscriptFinal: "transcript.data",
  TranscriptPartial: "transcript.partial_data",
  ParticipantJoin: "participant_events.join",
  ParticipantUpdate: "participant_events.update",
  ParticipantLeave: "participant_events.leave",
  AudioFrame: "audio_mixed_raw.data",
} as const

/** Its window may come without an id, which must not invalidate what was said. */
export const RecallRealtimeEnvelope = Schema.Struct({ event: Schema.String, window: Schema.optional(Schema.Unknown) })
export const isRecallWindow = Schema.is(RecallWindow)

const RecallWordTimestamp = Schema.Struct({
  /** Seconds since the recording began. */
  relative: Schema.Number,
  absolute: Schema.optional(Schema.Unknown),
})

const RecallTranscriptWord = Schema.Struct({
  text: Schema.String,
  start_timestamp: maybe(RecallWordTimestamp),
  end_timestamp: maybe(RecallWordTimestamp),
})
export type RecallTranscriptWord = typeof RecallTranscriptWord.Type

const RecallTranscriptParticipant = Schema.Struct({ name: maybe(Schema.String), id: maybe(RecallParticipantId) })

export const RecallTranscriptEvent = Schema.Struct({
  event: Schema.String,
  data: Schema.Struct({
    data: Schema.Struct({ words: Schema.Array(RecallTranscriptWord), participant: maybe(RecallTranscriptParticipant) }),
  }),
})
export type RecallTranscriptEvent = typeof RecallTranscriptEvent.Type

const RecallParticipant = Schema.Struct({
  id: maybe(RecallParticipantId),
  name: maybe(Schema.String),
  is_host: maybe(Schema.Boolean),
  email: maybe(Schema.String),
  platform: maybe(Schema.String),
})

const RecallParticipantSighting = Schema.Struct({
  participant: maybe(RecallParticipant),
  timestamp: maybe(Schema.Struct({ absolute: maybe(Schema.String) })),
})

export const RecallParticipantEvent = Schema.Struct({
  window: maybe(Schema.Struct({ id: maybe(Schema.String) })),
  data: maybe(Schema.Struct({ data: maybe(RecallParticipantSighting) })),
})

export const RecallAudioFrameEvent = Schema.Struct({
  event: Schema.String,
  data: Schema.Struct({
    data: Schema.Struct({ buffer: Schema.String.check(Schema.isMaxLength(AUDIO_FRAME_MAX_BASE64_LENGTH)) }),
  }),
})
