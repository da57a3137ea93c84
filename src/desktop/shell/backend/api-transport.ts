import { Clock, Effect, type Result } from "effect"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { formatError } from "../../common/cause-chain.ts"
import type { Fetch } from "../../common/fetch.ts"
import { ApiClientError } from "./api-client-error.ts"
import { backendHeaders } from "./request-headers.ts"

export const DEFAULT_REQUEST_TIMEOUT_MS = 30_000

export interface ApiRequest {
  readonly method: "GET" | "POST" | "PUT"
  /** Below the API prefix, with its query. */
  readonly path: string
  readonly body?: object
  /** Whether it may be sent again after a network reset. By default only a GET may. */
  readonly idempotent?: boolean
  /**
   * By default, a request continues when its caller is interrupted, because a write in progress should still arrive.
   */
  readonly abortWhenInterrupted?: boolean
}

export interface ApiAnswer {
  readonly status: number
  /** The body, or why it could not be read. */
  readonly text: Result.Result<string, string>
}

export interface ApiTransportDeps {
  readonly baseUrl: string
  readonly appVersion: string
  readonly fetch?: Fetch | undefined
  readonly requestTimeoutMs?: number | undefined
}

/** Sends a request once. It fails only if no response arrives; a response with any status is a success. */
export const makeApiTransport = (deps: ApiTransportDeps) => {
  const { appVersion, fetch = globalThis.fetch, requestTimeoutMs = DEFAULT_REQUEST_TIMEOUT_MS } = deps
  const apiUrl = deps.baseUrl.replace(/\/$/, "") + API_V1_PREFIX
  const timedOut = `timed out after ${requestTimeoutMs}ms`
  let inFlight = 0

  const requestInit = ({ body, method }: ApiRequest, token: string): RequestInit => {
    const headers = backendHeaders(token, appVersion)
    return body === undefined
      ? { method, headers }
      : { method, headers: { ...headers, "Content-Type": "application/json" }, body: JSON.stringify(body) }
  }

  const exchange = Effect.fnUntraced(function* (request: ApiRequest, token: string, connection: AbortController) {
    const deadline = (yield* Clock.currentTimeMillis) + requestTimeoutMs
    // The timeout doesn't rely on the abort, because a wedged transport ignores it.
    const beforeDeadline = <A>(start: () => Promise<A>, describe: (error: unknown) => string) =>
      Effect.flatMap(Clock.currentTimeMillis, (time) =>
        Effect.tryPromise({ try: start, catch: describe }).pipe(
          Effect.onInterrupt(() => Effect.sync(() => connection.abort())),
          Effect.timeoutOrElse({ duration: Math.max(1, deadline - time), orElse: () => Effect.fail(timedOut) }),
        ),
      )

    const response = yield* beforeDeadline(
      () => fetch(apiUrl + request.path, { ...requestInit(request, token), signal: connection.signal }),
      (error) => `request failed: ${formatError(error)}`,
    ).pipe(Effect.mapError((what) => new ApiClientError({ message: `${request.method} ${request.path} ${what}` })))
    const text = yield* Effect.result(beforeDeadline(() => response.text(), formatError))
    return { status: response.status, text }
  })

  const send = (request: ApiRequest, token: string): Effect.Effect<ApiAnswer, ApiClientError> =>
    Effect.acquireUseRelease(
      Effect.sync(() => inFlight++),
      () => exchange(request, token, new AbortController()),
      () => Effect.sync(() => inFlight--),
    )

  return { send, inFlight: (): number => inFlight }
}
