import { Option, Schema, Stream } from "effect"
import { HttpClientError, type HttpClientResponse } from "effect/http"
import { failureText, toRequestError } from "../client/failures.ts"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"

/** The failure of a stream that the backend didn't end: the network failed, or there was no token. */
export const brokenStream = (failure: unknown): SSEStreamError => {
  const cause = HttpClientError.isHttpClientError(failure) ? toRequestError(failure) : failure
  return new SSEStreamError({ message: failureText(cause), cause })
}

/** The body as it arrives. The request is aborted when its reader stops. */
export const bodyText = (response: HttpClientResponse.HttpClientResponse): Stream.Stream<string, SSEStreamError> =>
  response.stream.pipe(
    Stream.catch((error) => (error.reason._tag === "EmptyBodyError" ? Stream.empty : Stream.fail(brokenStream(error)))),
    Stream.decodeText,
  )

/** Drops events that don't decode: the backend may send types of event that this client doesn't know yet. */
export const keepDecodable =
  <A>(schema: Schema.Decoder<A>) =>
  <E, R>(values: Stream.Stream<unknown, E, R>): Stream.Stream<A, E, R> => {
    const decode = Schema.decodeUnknownOption(Schema.toCodecJson(schema))
    return Stream.flattenIterable(Stream.map(values, (value) => Option.toArray(decode(value))))
  }
