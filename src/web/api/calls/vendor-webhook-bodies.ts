import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"

/** The metadata that the vendor stores. Only a bot's has the last two fields. */
export const VendorMetadata = Schema.Struct({
  organization_id: Schema.String,
  user_id: Schema.String,
  environment: NullableText,
  public_base_url: NullableText,
  meeting_url: Schema.optionalKey(Schema.String),
  transcript_provider: Schema.optionalKey(Schema.String),
})
export type VendorMetadata = typeof VendorMetadata.Type

const Resource = Schema.Struct({ id: Schema.String, metadata: Schema.JsonObject })
const Status = Schema.Struct({ code: Schema.String, sub_code: NullableText, updated_at: Schema.String })
const Instant = Schema.Struct({ relative: Schema.Finite, absolute: Schema.optionalKey(NullableText) })

const vendorEvent = <const Fields extends Schema.Struct.Fields>(data: Fields) =>
  Schema.Struct({ event: Schema.String, data: Schema.Struct(data) })

export const StatusEventBody = vendorEvent({ bot: Resource, data: Status })
export type StatusEventBody = typeof StatusEventBody.Type

export const ArtifactStatusEventBody = vendorEvent({
  bot: Schema.optionalKey(Schema.NullOr(Resource)),
  data: Status,
  recording: Schema.optionalKey(Resource),
  transcript: Schema.optionalKey(Resource),
  sdk_upload: Schema.optionalKey(Resource),
})
export type ArtifactStatusEventBody = typeof ArtifactStatusEventBody.Type

export const ReferenceEventBody = vendorEvent({
  bot: Schema.optionalKey(Schema.Json),
  sdk_upload: Schema.optionalKey(Schema.Json),
})
export type ReferenceEventBody = typeof ReferenceEventBody.Type

export const RealtimeTranscriptEventBody = vendorEvent({
  data: Schema.Struct({
    words: Schema.Array(
      Schema.Struct({ text: Schema.String, start_timestamp: Instant, end_timestamp: Schema.NullOr(Instant) }),
    ),
    language_code: Schema.optionalKey(Schema.String),
    participant: Schema.Struct({
      id: Schema.Finite,
      name: Schema.optionalKey(NullableText),
      is_host: Schema.optionalKey(Schema.NullOr(Schema.Boolean)),
      platform: Schema.optionalKey(NullableText),
      email: Schema.optionalKey(NullableText),
      extra_data: Schema.optionalKey(Schema.Json),
    }),
  }),
  bot: Resource,
  realtime_endpoint: Resource,
  transcript: Resource,
  recording: Resource,
})
export type RealtimeTranscriptEventBody = typeof RealtimeTranscriptEventBody.Type

export const BotListingPage = Schema.Struct({
  count: Schema.Finite,
  next: NullableText,
  previous: NullableText,
  results: Schema.Array(
    Schema.Struct({
      id: Schema.String,
      meeting_url: Schema.NullOr(Schema.JsonObject),
      join_at: NullableText,
      metadata: Schema.optionalKey(Schema.JsonObject),
    }),
  ),
})
export type BotListingPage = typeof BotListingPage.Type
