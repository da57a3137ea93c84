/*
 * Runs one background loop that connects, reads events until the connection ends, waits for the
 * backoff's delay and connects again. Within an attempt, the token is fetched first, then the
 * response is checked, and then its bytes are decoded into blocks and handed to the listener.
 * Failures and defects of an attempt are logged and swallowed there, so that the loop goes on. The
 * backoff is shared by all attempts: it sets the delay and also tells when a connection has lasted
 * long enough to count as recovered.
 */
import { Effect, type Fiber, Option, Predicate, Stream } from "effect"
import { API_V1_PREFIX, joinOrigin } from "#contract/session/desktop-auth.ts"
import { decodeSessionEvent, type SessionEvent } from "#contract/session/session-event.ts"
import { isReconnectName, parseSseTypedBlocks } from "#contract/backend/sse-blocks.ts"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { clipped } from "#contract/common/text.ts"
import { formatError } from "../../common/cause-chain.ts"
import type { Fetch } from "../../common/fetch.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { backendHeaders } from "../backend/request-headers.ts"
import { createReconnectBackoff, type ReconnectBackoff } from "./reconnect-backoff.ts"

export const SESSION_EVENTS_STREAM_PATH = `${API_V1_PREFIX}/session-events/stream`
const DEFAULT_CONNECT_TIMEOUT_MS = 30_000
const DEFAULT_KEEPALIVE_INTERVAL_MS = 15_000
/**
 * Comes to 45,000 ms, so a single late or lost keep-alive doesn't end the connection.
 */
const DEFAULT_IDLE_TIMEOUT_MS = 3 * DEFAULT_KEEPALIVE_INTERVAL_MS
const MAX_LOGGED_BODY_CHARS = 1000
const BODY_TIMEOUT_PLACEHOLDER = "<body read timed out>"

export interface SessionEventsListeners {
  readonly onSignal: (event: SessionEvent) => void
  /**
   * The stream is back, and what happened meanwhile was missed. Called only for a connection that lasts, so that a
   * backend that drops every connection isn't asked for more each time.
   */
  readonly onRecovered: () => void
}

export interface SessionEventsSubscriberDeps extends SessionEventsListeners {
  readonly baseUrl: string
  readonly appVersion: string
  readonly getToken: () => string | null
  /** Called if the access token has expired: while the app is idle, nothing else may refresh it. */
  readonly refreshToken: () => Effect.Effect<string | null>
  readonly runFork: RunFork
  readonly fetch?: Fetch | undefined
  readonly backoff?: ReconnectBackoff
  readonly connectTimeoutMs?: number
  readonly idleTimeoutMs?: number
}

export interface SessionEventsSubscriber {
  readonly start: () => void
  readonly stop: () => void
}

const networkError = (what: string, cause?: unknown) =>
  new SSEStreamError({ message: `Session-events stream ${what}`, code: "network_error", cause })

const logDefect = (message: string) => (defect: unknown) =>
  Effect.logError(message).pipe(Effect.annotateLogs({ cause: formatError(defect) }))

/** Keeps the backend's session-events stream open from `start` to `stop`, and reconnects after every failure. */
export const makeSessionEventsSubscriber = (deps: SessionEventsSubscriberDeps): SessionEventsSubscriber => {
  const { backoff = createReconnectBackoff(), fetch = globalThis.fetch } = deps
  const { connectTimeoutMs = DEFAULT_CONNECT_TIMEOUT_MS, idleTimeoutMs = DEFAULT_IDLE_TIMEOUT_MS } = deps
  const url = joinOrigin(deps.baseUrl, SESSION_EVENTS_STREAM_PATH)
  let loop: Fiber.Fiber<never> | undefined

  const refuse = Effect.fnUntraced(function* (response: Response) {
    const { status } = response
    // The body is only wanted for the log, so problems with it must not hide the refusal. A failed
    // read gives an empty text, and one that hangs gives the placeholder after `connectTimeoutMs`.
    const body = yield* Effect.tryPromise(() => response.text()).pipe(
      Effect.orElseSucceed(() => ""),
      Effect.timeoutOrElse({ duration: connectTimeoutMs, orElse: () => Effect.succeed(BODY_TIMEOUT_PLACEHOLDER) }),
    )
    yield* Effect.logWarning("session-events.subscriber.refused").pipe(
      Effect.annotateLogs({ method: "GET", url, status, body: clipped(body, MAX_LOGGED_BODY_CHARS) }),
    )
    return yield* new SSEStreamError({ message: "Session-events stream refused", status })
  })

  const handle = (value: unknown): Effect.Effect<void> => {
    // A hint to reconnect needs no action, because the loop reconnects anyway once the stream
    // ends.
    if (Predicate.hasProperty(value, "type") && isReconnectName(value.type)) return Effect.void
    return Option.match(decodeSessionEvent(value), {
      onNone: () => Effect.logWarning("session-events.subscriber.invalid_signal"),
      // A listener that throws loses only this event. Uncaught, the defect would end the
      // connection and cause a reconnect.
      onSome: (event) =>
        Effect.sync(() => deps.onSignal(event)).pipe(
          Effect.catchDefect(logDefect("session-events.subscriber.consumer_threw")),
        ),
    })
  }

  const follow = Effect.fnUntraced(function* (token: string, attempt: number) {
    // The scope closes however the attempt ends, be it by success, failure, timeout or
    // interruption, so the request is aborted in each case and no connection is left behind.
    const connection = yield* Effect.acquireRelease(
      Effect.sync(() => new AbortController()),
      (controller) => Effect.sync(() => controller.abort()),
    )
    const headers = { ...backendHeaders(token, deps.appVersion), Accept: "text/event-stream" }
    const response = yield* Effect.tryPromise({
      try: () => fetch(url, { method: "GET", headers, signal: connection.signal }),
      catch: (cause) => networkError("request failed", cause),
    }).pipe(
      Effect.timeoutOrElse({
        duration: connectTimeoutMs,
        orElse: () => Effect.fail(networkError("connect timed out")),
      }),
    )
    const { body } = response
    if (!response.ok || body === null) return yield* refuse(response)

    backoff.markOpen()
    // The first attempt has nothing to catch up on. A later one counts as having missed events
    // even if no earlier attempt got a connection.
    let hasMissedEvents = attempt > 0
    const recover = Effect.sync(() => {
      // Each retry delay raises `backoff.attempt`, and it returns to 0 only after the connection
      // has been open for the stable time. This runs for each chunk of bytes, so with 10,000 ms
      // needed and keep-alives every 15,000, recovery is reported at the first keep-alive, and
      // only once per connection.
      if (!hasMissedEvents || backoff.attempt > 0) return
      hasMissedEvents = false
      deps.onRecovered()
    })
    yield* Effect.logInfo("session-events.subscriber.connected")
    // The idle timeout and the recovery check see the raw bytes, before parsing. Keep-alives yield
    // no events, so further down they would go unnoticed and a quiet stream would be taken for a
    // dead one.
    yield* Stream.fromReadableStream({
      evaluate: () => body,
      onError: (cause) => networkError("read failed", cause),
      releaseLockOnEnd: true, // The abort ends the body; cancelling it would wait for a transport that may hang.
    }).pipe(
      Stream.timeoutOrElse({ duration: idleTimeoutMs, orElse: () => Stream.fail(networkError("went idle")) }),
      Stream.tap(() => recover),
      Stream.decodeText,
      parseSseTypedBlocks,
      Stream.runForEach(handle),
    )
  }, Effect.scoped)

  const connect = Effect.fnUntraced(function* (attempt: number) {
    // The refresh is asked for only if no token is at hand. If that gives none either, the attempt
    // ends without a request, and the loop tries again after the delay.
    const token = deps.getToken() ?? (yield* deps.refreshToken())
    if (token === null) return yield* Effect.logInfo("session-events.subscriber.no_token")
    // Turns every outcome but an interruption into a normal return, since an error that escaped
    // would end the loop. A stream that ends by itself is also logged as dropped. `markClosed`
    // runs in every case, so that the timer of a closed connection can't reset the delay later.
    yield* follow(token, attempt).pipe(
      Effect.matchEffect({
        onSuccess: () => Effect.logInfo("session-events.subscriber.dropped"),
        onFailure: (error) =>
          Effect.logWarning("session-events.subscriber.dropped").pipe(
            Effect.annotateLogs({ error: formatError(error), status: error.status ?? null, code: error.code }),
          ),
      }),
      Effect.catchDefect(logDefect("session-events.subscriber.attempt_defect")),
      Effect.ensuring(Effect.sync(backoff.markClosed)),
      Effect.annotateLogs({ attempt }),
    )
  })

  const reconnectForEver = Effect.gen(function* () {
    // This count never goes back while the loop runs; it labels the logs and marks later
    // connections. The delay follows the backoff's own count, which does go back to 0.
    for (let attempt = 0; ; attempt++) {
      yield* connect(attempt)
      yield* Effect.sleep(backoff.nextDelay())
    }
  })

  return {
    // A second call finds the running loop and starts no other.
    start: () => void (loop ??= deps.runFork(reconnectForEver)),
    stop: () => {
      if (!loop) return
      const ending = loop
      loop = undefined
      backoff.dispose()
      // Lets a later `start` begin with the shortest delay again. Clearing `loop` above is what
      // allows that start to run a new loop.
      backoff.reset()
      ending.interruptUnsafe()
    },
  }
}
