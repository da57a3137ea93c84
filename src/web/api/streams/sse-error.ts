import { Effect, Option, Schema } from "effect"
import type { HttpClientResponse } from "effect/http"
import { SSEStreamError, toSseErrorCode } from "#contract/backend/sse-stream-error.ts"

/** The response header with the error code of a refused stream. */
export const SSE_ERROR_CODE_HEADER = "x-sse-error-code"

const decodeMessage = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Struct({ message: Schema.String })))

export const sseHttpError = (response: HttpClientResponse.HttpClientResponse): Effect.Effect<SSEStreamError> =>
  response.text.pipe(
    // The status alone is enough for the error.
    Effect.orElseSucceed(() => ""),
    Effect.map((body) => {
      const { headers, status } = response
      const isJson = headers["content-type"]?.includes("application/json")
      const text = (isJson ? Option.getOrUndefined(decodeMessage(body))?.message : undefined) ?? body
      const code = toSseErrorCode(headers[SSE_ERROR_CODE_HEADER])
      const message = text.trim() === "" ? `HTTP ${status}` : text
      return new SSEStreamError({ message, status, code, retryable: code !== "invalid_request" })
    }),
  )
