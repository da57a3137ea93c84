import { Effect } from "effect"
import { HttpEffect, HttpServerResponse } from "effect/http"
import type { SseErrorCode } from "#contract/backend/sse-stream-error.ts"
import { SSE_ERROR_CODE_HEADER } from "#web/api/streams/sse-error.ts"

/** Adds the header from which clients read why a stream was refused. */
export const withSseCode = (code: SseErrorCode) =>
  HttpEffect.appendPreResponseHandler((_request, response) =>
    Effect.succeed(HttpServerResponse.setHeader(response, SSE_ERROR_CODE_HEADER, code)),
  )
