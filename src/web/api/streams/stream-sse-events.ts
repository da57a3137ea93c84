import { Effect, type Schema, Stream } from "effect"
import { HttpClient, HttpClientRequest } from "effect/http"
import { isAccepted } from "../client/failures.ts"
import { authenticatedHttpClient } from "../client/http-clients.ts"
import { beginInTime, bodyText, brokenStream, keepDecodable } from "./sse-body.ts"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { parseSseEnvelopeBlocks } from "./sse-framing.ts"

export interface SseEventsOptions<A> {
  readonly url: string
  readonly method?: "GET" | "POST" | undefined
  readonly headers?: Readonly<Record<string, string>> | undefined
  /** JSON text, sent with a POST. */
  readonly body?: string | undefined
  /** Decodes each event's data. */
  readonly schema: Schema.Decoder<A>
  /** The types of event to keep; all when absent. */
  readonly eventTypes?: ReadonlyArray<string> | undefined
  readonly onOpen?: (() => void) | undefined
  /** Once it is aborted, no event is passed on. The request ends when the reader stops. */
  readonly signal?: AbortSignal | undefined
}

const toRequest = ({ body, headers, method, url }: SseEventsOptions<unknown>) => {
  if (method !== "POST") return HttpClientRequest.get(url, { headers })
  const request = HttpClientRequest.post(url, { headers })
  return body === undefined ? request : HttpClientRequest.bodyText(request, body, "application/json")
}

/** Reads a stream of `{ type, data }` frames from a URL. It never reconnects. */
export const streamSseEvents = <A>(options: SseEventsOptions<A>): Stream.Stream<A, SSEStreamError> => {
  const { eventTypes, onOpen, schema, signal } = options
  const open = Effect.gen(function* () {
    const response = yield* HttpClient.withScope(authenticatedHttpClient)
      .execute(toRequest(options))
      .pipe(Effect.catchDefect(Effect.fail), Effect.mapError(brokenStream), beginInTime)
    const { status } = response
    if (!isAccepted(response)) return yield* new SSEStreamError({ message: `HTTP ${status}`, status })
    onOpen?.()
    return bodyText(response)
  })
  return Stream.unwrap(open).pipe(
    parseSseEnvelopeBlocks,
    Stream.filter(({ type }) => !signal?.aborted && (eventTypes?.includes(type) ?? true)),
    Stream.map(({ data }) => data),
    keepDecodable(schema),
  )
}
