import { Data, type Duration, Effect } from "effect"
import type { HttpClientError, HttpClientResponse } from "effect/http"
import { Auth0SdkError } from "#web/base/auth/auth-adapter.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import type { HttpApiDecodeError } from "../common/input-check.ts"
import type { JsonRequestError } from "./json-request.ts"

/** The request wasn't sent, or got no response. "Transport" means that the network couldn't be reached. */
export class RequestError extends Data.TaggedError("RequestError")<{
  readonly reason: "Transport" | "Encode" | "InvalidUrl"
  readonly message: string
  readonly cause?: unknown
}> {}

/** The response has a status that the endpoint doesn't declare. */
export class ResponseError extends Data.TaggedError("ResponseError")<{
  readonly message: string
  readonly status: number
  readonly response: HttpClientResponse.HttpClientResponse
}> {}

/** The response body, or the caller's own input, doesn't match its schema. */
export class ParseError extends Data.TaggedError("ParseError")<{
  readonly message: string
  readonly cause?: unknown
}> {}

/** The request took longer than the caller's `timeLimit`. */
export class TimeoutException extends Data.TaggedError("TimeoutException")<{ readonly message: string }> {}

/** The failures of any call, besides the errors that its endpoint declares. */
export type ClientFailure = RequestError | ResponseError | ParseError | HttpApiDecodeError

/**
 * How a call ends while the backend restarts or the network is still waking up. If the token couldn't be renewed, the
 * failure is a defect.
 */
export const isConnectionTrouble = (error: unknown): boolean =>
  ["RequestError", "ResponseError", "TokenUnavailable", "network_error"].includes(
    (error instanceof Auth0SdkError && error.refreshFailureCode) || (errorTagOf(error) ?? ""),
  )

/** The backend hasn't said whether it has done what it was asked for, so it may have. With a 4xx it has said no. */
export const isOutcomeUnknown = (error: unknown): boolean => {
  const { name, status = 0 } = (error ?? {}) as Partial<JsonRequestError>
  if (status >= 400 && status < 500) return false
  const isUnanswered = name === "JsonRequestError" || isConnectionTrouble(error)
  return isUnanswered || ["ParseError", "TimeoutException"].includes(errorTagOf(error) ?? "")
}

/** Aborts a call after this time. */
export const timeLimit =
  (duration: Duration.Input) =>
  <A, E, R>(call: Effect.Effect<A, E, R>): Effect.Effect<A, E | TimeoutException, R> =>
    Effect.timeoutOrElse(call, {
      duration,
      orElse: () => Effect.fail(new TimeoutException({ message: "The request timed out" })),
    })

/**
 * Repeats a call after each of these delays, as long as it fails with connection trouble. A token that couldn't be
 * renewed without a network is a defect, but counts as such trouble too.
 */
export const orAgainAfter =
  (...delays: ReadonlyArray<Duration.Input>) =>
  <A>(call: Effect.Effect<A, unknown>): Effect.Effect<A, unknown> => {
    const attempt = Effect.catchDefect(call, (defect) =>
      isConnectionTrouble(defect) ? Effect.fail(defect) : Effect.die(defect),
    )
    return delays.reduce(
      (tried, delay) => Effect.catchIf(tried, isConnectionTrouble, () => Effect.delay(attempt, delay)),
      attempt,
    )
  }

export const isAccepted = ({ status }: { readonly status: number }): boolean => status >= 200 && status < 300

export const failureText = (failure: unknown): string => (failure instanceof Error ? failure.message : String(failure))

/** For the user. The backend words its refusals for them; the client's own failures are worded for a log. */
export const refusalText = (error: unknown, fallback: string): string =>
  (error instanceof Error && !isOutcomeUnknown(error) && error.message) || fallback

/** Drops the request itself: its URL can contain an invitation's token, and failures are logged. */
export const toRequestError = ({ reason }: HttpClientError.HttpClientError): RequestError => {
  const cause = "cause" in reason ? reason.cause : undefined
  return new RequestError({
    reason: reason._tag === "InvalidUrlError" ? "InvalidUrl" : reason._tag === "EncodeError" ? "Encode" : "Transport",
    message: cause === undefined ? reason._tag : failureText(cause),
    cause,
  })
}
