import { Cause, Effect, Exit, Predicate, Stream } from "effect"
import { HttpClient } from "effect/http"
import { failureText, isAccepted } from "../client/failures.ts"
import { authenticatedHttpClient } from "../client/http-clients.ts"
import { reportUnexpectedApiFailure } from "../client/unexpected-failure.ts"
import { beginInTime, bodyText, brokenStream, withSilenceLimit } from "./sse-body.ts"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { parseSseBlocksOfEitherFraming, parseSseEnvelopeBlocks, type SseEvent } from "./sse-framing.ts"

export interface SseCallbacks {
  /** Gets the event's data: a text as it is, anything else as JSON. */
  readonly onEvent: (data: string) => void
  readonly onOpen?: (() => void) | undefined
  readonly onDone?: (() => void) | undefined
  readonly onError?: ((message: string, status?: number) => void) | undefined
}

export interface SseSubscription {
  /** Ends the request. No callback runs afterwards. */
  readonly close: () => void
}

type Parser = (text: Stream.Stream<string, SSEStreamError>) => Stream.Stream<Pick<SseEvent, "data">, SSEStreamError>

const open = (url: string) =>
  HttpClient.withScope(authenticatedHttpClient)
    .get(url)
    .pipe(
      Effect.mapError(brokenStream),
      beginInTime,
      Effect.filterOrFail(
        isAccepted,
        ({ status }) => new SSEStreamError({ message: `SSE subscription failed: ${status}`, status }),
      ),
      Effect.tapError((error) => Effect.sync(() => reportUnexpectedApiFailure(error, { url, method: "GET" }))),
    )

const subscribeWith =
  (parse: Parser) =>
  (url: string, { onDone, onError, onEvent, onOpen }: SseCallbacks): SseSubscription => {
    const controller = new AbortController()
    const { signal } = controller

    const read = Effect.gen(function* () {
      // Even an immediate failure is reported only after the caller has the returned handle.
      yield* Effect.yieldNow
      const response = yield* open(url)
      onOpen?.()
      yield* Stream.runForEach(parse(bodyText(response)), ({ data }) =>
        Effect.sync(() => {
          if (data !== undefined && !signal.aborted) onEvent(Predicate.isString(data) ? data : JSON.stringify(data))
        }),
      )
    })

    Effect.runFork(withSilenceLimit(Effect.scoped(read)), { signal }).addObserver((exit) => {
      if (signal.aborted) return
      if (Exit.isSuccess(exit)) return onDone?.()
      const failure = Cause.squash(exit.cause)
      onError?.(failureText(failure), failure instanceof SSEStreamError ? failure.status : undefined)
    })
    return { close: () => controller.abort() }
  }

/** Follows a stream of `{ type, data }` frames. It never reconnects. */
export const subscribeSse = subscribeWith(parseSseEnvelopeBlocks)

/** Like `subscribeSse`, but also reads frames that are the records themselves, such as the session events. */
export const subscribeSseOfEitherFraming = subscribeWith(parseSseBlocksOfEitherFraming)
