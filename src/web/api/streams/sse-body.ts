import { Context, Effect, Option, Schema, Stream } from "effect"
import { HttpClientError, type HttpClientResponse } from "effect/http"
import { failureText, toRequestError } from "../client/failures.ts"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"

/** The failure of a stream that the backend didn't end: the network failed, or there was no token. */
export const brokenStream = (failure: unknown): SSEStreamError => {
  const cause = HttpClientError.isHttpClientError(failure) ? toRequestError(failure) : failure
  return new SSEStreamError({ message: failureText(cause), cause })
}

/** Three times the interval of the backend's keep-alives. */
const SILENCE_LIMIT_MS = 45_000

const SilenceLimit = Context.Reference("orvo/SilenceLimit", { defaultValue: () => Infinity })

/**
 * For a stream that is followed as long as a page needs it: without a byte for this long it fails, because a connection
 * can be lost without being closed. A reply has a limit of its own for the time between its events.
 */
export const withSilenceLimit = Effect.provideService(SilenceLimit, SILENCE_LIMIT_MS)

const fellSilent = () => new SSEStreamError({ message: "The stream fell silent" })

/** A request for a stream, whose response has to begin within the silence limit. */
export const beginInTime = <A, E, R>(request: Effect.Effect<A, E, R>): Effect.Effect<A, E | SSEStreamError, R> =>
  SilenceLimit.use((duration) => Effect.timeoutOrElse(request, { duration, orElse: () => Effect.fail(fellSilent()) }))

/** The body as it arrives. The request is aborted when its reader stops. */
export const bodyText = (response: HttpClientResponse.HttpClientResponse): Stream.Stream<string, SSEStreamError> =>
  SilenceLimit.useSync((duration) =>
    response.stream.pipe(
      Stream.catch((error) =>
        error.reason._tag === "EmptyBodyError" ? Stream.empty : Stream.fail(brokenStream(error)),
      ),
      Stream.timeoutOrElse({ duration, orElse: () => Stream.fail(fellSilent()) }),
      Stream.decodeText,
    ),
  ).pipe(Stream.unwrap)

/** Drops events that don't decode: the backend may send types of event that this client doesn't know yet. */
export const keepDecodable =
  <A>(schema: Schema.Decoder<A>) =>
  <E, R>(values: Stream.Stream<unknown, E, R>): Stream.Stream<A, E, R> => {
    const decode = Schema.decodeUnknownOption(Schema.toCodecJson(schema))
    return Stream.flattenIterable(Stream.map(values, (value) => Option.toArray(decode(value))))
  }
