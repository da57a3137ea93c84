import { Context, Schema } from "effect"
import { HttpApiSchema } from "effect/http-api"

/** The interval of keep-alive frames on a silent stream: clients give up after 45 seconds without a byte. */
const KEEP_ALIVE = "15 seconds"

export const SSE_RECONNECT_ENVELOPE_TYPE = "reconnect"
export const SSE_RECONNECT_ENVELOPE = { type: SSE_RECONNECT_ENVELOPE_TYPE } as const
export const SSE_RECONNECT_TAG = "$reconnect"
export const SSE_RECONNECT_TAGGED = { _tag: SSE_RECONNECT_TAG } as const

export const JsonValueSchema = Schema.Json

/** A frame of the enveloped framing. The record is in `data`. */
export const SSEEnvelope = Schema.Struct({
  type: Schema.String,
  data: Schema.optionalKey(JsonValueSchema),
  code: Schema.optionalKey(Schema.String),
})
export type SSEEnvelope = typeof SSEEnvelope.Type

/** A control frame of the tagged framing. Every other frame of it is the record itself. */
export const SseTypedEnvelope = Schema.Struct({
  _tag: Schema.String,
  message: Schema.optionalKey(Schema.String),
  code: Schema.optionalKey(Schema.String),
  retryable: Schema.optionalKey(Schema.Boolean),
})
export type SseTypedEnvelope = typeof SseTypedEnvelope.Type

export const SseControlFrame = Schema.Struct({
  ...SseTypedEnvelope.fields,
  _tag: Schema.Literals(["$done", SSE_RECONNECT_TAG, "$error"]),
})
export type SseControlFrame = typeof SseControlFrame.Type

/** The response of an endpoint whose frames are the records themselves, distinguished by `_tag`. */
export const taggedEventStream = <Event extends Schema.Top>(event: Event) =>
  HttpApiSchema.StreamSse({ data: Schema.Union([SseControlFrame, event]), keepAlive: KEEP_ALIVE })

export const sseEnvelope = <const Type extends string, Data extends Schema.Top>(type: Type, data: Data) =>
  Schema.Struct({ type: Schema.Literal(type), data })

const EnvelopeControlFrame = Schema.Union([
  Schema.Struct({ type: Schema.Literals(["done", SSE_RECONNECT_ENVELOPE_TYPE]) }),
  Schema.Struct({ type: Schema.Literal("error"), data: Schema.String, code: Schema.optionalKey(Schema.String) }),
])

/** The response of an endpoint whose frames are these envelopes (`sseEnvelope`). */
export const envelopedEventStream = <const Envelopes extends ReadonlyArray<Schema.Top>>(...envelopes: Envelopes) =>
  HttpApiSchema.StreamSse({ data: Schema.Union([EnvelopeControlFrame, ...envelopes]), keepAlive: KEEP_ALIVE })

export class SseEventsTag extends Context.Service<SseEventsTag, Schema.Decoder<unknown>>()("@app/SseEventsTag") {}

/** Makes an endpoint that responds with a `taggedEventStream` readable through `ApiClient.stream`. */
export const withSseEvents = <Endpoint>(
  endpoint: { readonly annotate: (key: typeof SseEventsTag, value: Schema.Decoder<unknown>) => Endpoint },
  eventsSchema: Schema.Decoder<unknown>,
): Endpoint => endpoint.annotate(SseEventsTag, eventsSchema)
