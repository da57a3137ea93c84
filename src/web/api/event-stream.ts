import { Schema } from "effect"
import { HttpApiSchema } from "effect/http-api"

/** How often a silent stream shows that it lives: readers give up after 45 seconds without a byte. */
const KEEP_ALIVE = "15 seconds"

const TaggedControl = Schema.Union([
  Schema.Struct({ _tag: Schema.Literal("$done") }),
  Schema.Struct({ _tag: Schema.Literal("$reconnect") }),
  Schema.Struct({
    _tag: Schema.Literal("$error"),
    message: Schema.optionalKey(Schema.String),
    code: Schema.optionalKey(Schema.String),
    retryable: Schema.optionalKey(Schema.Boolean),
  }),
])

/** A stream whose frames are the records themselves, told apart by `_tag`. */
export const taggedEventStream = <S extends Schema.Top>(event: S) =>
  HttpApiSchema.StreamSse({ data: Schema.Union([TaggedControl, event]), keepAlive: KEEP_ALIVE })

const TypedControl = Schema.Union([
  Schema.Struct({ type: Schema.Literal("done") }),
  Schema.Struct({ type: Schema.Literal("reconnect") }),
  Schema.Struct({ type: Schema.Literal("error"), data: Schema.String, code: Schema.optionalKey(Schema.String) }),
])

/** A stream whose frames carry each record in an envelope of its own: `{"type": "event", "data": …}`. */
export const envelopedEventStream = <S extends Schema.Top>(event: S) =>
  HttpApiSchema.StreamSse({
    data: Schema.Union([TypedControl, Schema.Struct({ type: Schema.Literal("event"), data: event })]),
    keepAlive: KEEP_ALIVE,
  })
