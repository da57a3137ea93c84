import { Effect, Option, Predicate, Schema, Stream } from "effect"
import { SSEStreamError, toSseErrorCode } from "./sse-stream-error.ts"

/** The meaning of one frame: the end of the stream, a failure, or its events (none if the frame is skipped). */
export type FrameReading<A> = "done" | SSEStreamError | ReadonlyArray<A>

const DATA_PREFIX = "data: "
const UNNAMED_FAILURE = "Server error"

const parseJson = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Json))

/** The block's JSON value, or nothing for a keep-alive, another kind of line or broken JSON. */
const valuesOf = (block: string): ReadonlyArray<Schema.Json> => {
  const line = block.trim()
  return line.startsWith(DATA_PREFIX) ? Option.toArray(parseJson(line.slice(DATA_PREFIX.length))) : []
}

const splitFrames = (carry: string, text: string) => {
  const blocks = (carry + text).split("\n\n")
  const unfinished = blocks.pop()!
  return [unfinished, blocks.flatMap(valuesOf)] as const
}

/** Parses the text of an event stream into events. `read` interprets each frame. */
export const parseSseBlocksWith =
  <A>(read: (frame: Schema.Json) => FrameReading<A>) =>
  <E, R>(text: Stream.Stream<string, E, R>): Stream.Stream<A, E | SSEStreamError, R> =>
    text.pipe(
      Stream.mapAccum(() => "", splitFrames),
      Stream.map(read),
      Stream.takeWhile((reading) => reading !== "done"),
      Stream.mapEffect((reading) =>
        reading instanceof SSEStreamError ? Effect.fail(reading) : Effect.succeed(reading),
      ),
      Stream.flattenIterable,
    )

export const isReconnectName = (name: unknown): boolean => name === "reconnect" || name === "$reconnect"

export const frameError = (message: unknown, code: unknown, retryable?: unknown): SSEStreamError =>
  new SSEStreamError({
    message: Predicate.isString(message) ? message : UNNAMED_FAILURE,
    code: toSseErrorCode(code),
    retryable: retryable !== false,
  })

export const isTaggedFrame = (frame: Schema.Json): frame is Schema.JsonObject => Predicate.hasProperty(frame, "_tag")

const decodeErrorFrame = Schema.decodeUnknownOption(
  Schema.Struct({
    message: Schema.optionalKey(Schema.String),
    code: Schema.optionalKey(Schema.String),
    retryable: Schema.optionalKey(Schema.Boolean),
  }),
)

export const readTaggedFrame = (frame: Schema.Json): FrameReading<Schema.Json> => {
  if (!isTaggedFrame(frame)) return [frame]
  if (frame._tag === "$done") return "done"
  if (frame._tag !== "$error") return isReconnectName(frame._tag) ? [] : [frame]
  const said = Option.getOrUndefined(decodeErrorFrame(frame))
  return frameError(said?.message, said?.code, said?.retryable)
}

/** For streams whose frames are the records themselves, without an envelope. */
export const parseSseTypedBlocks = parseSseBlocksWith(readTaggedFrame)
