import { Effect, Option, Predicate, Schema } from "effect"
import { HttpClientRequest, type HttpClientResponse } from "effect/http"
import { runInSession } from "#web/base/auth/user-session.ts"
import { isAccepted, toRequestError } from "./failures.ts"
import { authenticatedHttpClient } from "./http-clients.ts"
import { reportUnexpectedApiFailure } from "./unexpected-failure.ts"

export interface JsonRequestOptions {
  readonly method?: string | undefined
  readonly headers?: HeadersInit | undefined
  /** JSON text. */
  readonly body?: string | undefined
  /** Error statuses that aren't reported to analytics; without it, every 4xx. */
  readonly expectedStatuses?: ReadonlyArray<number> | undefined
  /** Reports nothing. */
  readonly silent?: boolean | undefined
}

export interface ApiErrorBody {
  readonly message?: string
  readonly _tag?: string
  readonly status?: number
}

export class JsonRequestError extends Error {
  override readonly name = "JsonRequestError"
  /** The tag of the backend's error, if it sent one. */
  declare readonly _tag?: string
  /** Absent if there was no response. */
  declare readonly status?: number

  constructor(message: string, fields: Omit<ApiErrorBody, "message"> = {}) {
    super(message)
    Object.assign(this, fields)
  }
}

/** Reads each field that has the expected type, whatever else the body contains. */
export const apiErrorFields = (body: unknown): ApiErrorBody => {
  const { _tag, message, status } = Predicate.isObject(body) ? body : {}
  return {
    ...(Predicate.isString(message) && { message }),
    ...(Predicate.isString(_tag) && { _tag }),
    ...(Predicate.isNumber(status) && { status }),
  }
}

const parseJson = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Json))

export const decodeApiErrorBody = (text: string): ApiErrorBody => apiErrorFields(Option.getOrUndefined(parseJson(text)))

const WRITING_METHODS = ["POST", "PUT", "DELETE", "PATCH"] as const
const JSON_TYPE = "application/json"

/** A caller's own `Authorization` header is never sent: the client replaces it with the bearer token. */
const toRequest = (url: string, { body, headers, method }: JsonRequestOptions) => {
  const verb = WRITING_METHODS.find((known) => known === method?.toUpperCase()) ?? "GET"
  const request = HttpClientRequest.make(verb)(url, { headers: Object.fromEntries(new Headers(headers)) })
  const withBody = body === undefined ? request : HttpClientRequest.bodyText(request, body, JSON_TYPE)
  return HttpClientRequest.setHeader(withBody, "Content-Type", JSON_TYPE)
}

const send = (url: string, options: JsonRequestOptions) =>
  authenticatedHttpClient
    .execute(toRequest(url, options))
    .pipe(Effect.mapError((error) => new JsonRequestError(toRequestError(error).message)))

/** An unreadable body counts as empty, because the status still tells the outcome. */
const readText = (response: HttpClientResponse.HttpClientResponse) => Effect.orElseSucceed(response.text, () => "")

/**
 * Sends one request as the signed-in user. Resolves with the JSON of the response, or rejects with a
 * `JsonRequestError`.
 */
export const jsonRequest = async (url: string, options: JsonRequestOptions = {}): Promise<Schema.Json> => {
  const response = await runInSession(send(url, options))
  const text = await runInSession(readText(response))
  const { status } = response
  if (isAccepted(response)) {
    return Option.getOrThrowWith(parseJson(text), () => new JsonRequestError("The answer is not JSON", { status }))
  }
  const { message = `HTTP ${status}`, ...fields } = decodeApiErrorBody(text)
  const error = new JsonRequestError(message, { ...fields, status })
  if (!options.silent) reportUnexpectedApiFailure(error, { url, method: options.method ?? "GET" }, options)
  throw error
}
