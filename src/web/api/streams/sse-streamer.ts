/*
 * Turns an endpoint declared for server-sent events into a typed stream. A call looks the endpoint
 * up by group and name, sends the request, checks the status, and passes the body through block
 * parsing to decoding with the schema from the endpoint's annotation. Lookup, sending and status
 * failures all surface in the stream's error channel rather than being thrown.
 */
import { Context, Effect, Stream } from "effect"
import type { HttpClient, HttpClientResponse } from "effect/http"
import { endpointOf, makeEndpointSender, type RequestInput } from "../client/endpoint-sender.ts"
import type { ApiGroup, EventOf, InputOf, LastArgument, StreamName } from "../client/endpoint-types.ts"
import { isAccepted, ParseError } from "../client/failures.ts"
import { SseEventsTag } from "./event-stream.ts"
import { beginInTime, bodyText, brokenStream, keepDecodable } from "./sse-body.ts"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { sseHttpError } from "./sse-error.ts"
import { parseSseTypedBlocks } from "#contract/backend/sse-blocks.ts"

interface StreamOptions {
  /** The backend has accepted the request. */
  readonly onOpen?: (() => void) | undefined
}

/** Each run of the stream is one request. It never reconnects. */
export type SseStreamer = <Group extends ApiGroup, Name extends StreamName<Group>>(
  group: Group,
  name: Name,
  ...options: LastArgument<InputOf<Group, Name>, StreamOptions>
) => Stream.Stream<EventOf<Group, Name>, SSEStreamError>

/** Input that doesn't match its schema would fail again on a retry. */
const notSent = (failure: unknown): SSEStreamError =>
  failure instanceof ParseError
    ? new SSEStreamError({ message: failure.message, code: "invalid_request", retryable: false, cause: failure })
    : brokenStream(failure)

/** Reads the endpoints that are declared `withSseEvents`. */
export const makeSseStreamer = (httpClient: HttpClient.HttpClient): SseStreamer => {
  const send = makeEndpointSender(httpClient)

  // `onOpen` is split off here so that the sender gets only the request input. The default lets a
  // caller leave out the last argument.
  const stream = (group: ApiGroup, name: string, { onOpen, ...input }: RequestInput & StreamOptions = {}) => {
    const endpoint = endpointOf(group, name)
    // Undefined both for an unknown name and for an endpoint without the annotation, so the two
    // cases end in the same failure.
    const events = endpoint && Context.getOrUndefined(endpoint.annotations, SseEventsTag)
    if (!endpoint || !events) {
      return Stream.fail(new SSEStreamError({ message: `No SSE endpoint registered: ${group.identifier}:${name}` }))
    }
    // Order matters. Defects become ordinary failures first, so that `notSent` maps them as well.
    // `beginInTime` wraps only the sending, not the status check or the reading. `Effect.flip`
    // turns the error built from a refused response into the failure, so its body is never parsed
    // as events and `onOpen` doesn't run.
    return send(endpoint, input, "response-only").pipe(
      Effect.map((response) => response as HttpClientResponse.HttpClientResponse),
      Effect.catchDefect(Effect.fail),
      Effect.mapError(notSent),
      beginInTime,
      Effect.tap((response) =>
        isAccepted(response) ? Effect.sync(() => onOpen?.()) : Effect.flip(sseHttpError(response)),
      ),
      Effect.map(bodyText),
      Stream.unwrap,
      parseSseTypedBlocks,
      keepDecodable(events),
    )
  }
  // The cast links the loose `string` name to the typed signature. The compiler can't check here
  // that the annotated schema yields `EventOf`.
  return stream as SseStreamer
}
