import { Data } from "effect"

export const SSE_ERROR_CODE_VALUES = [
  "rate_limited",
  "unavailable",
  "context_too_large",
  "not_found",
  "network_error",
  "contention",
  "claim_mismatch",
  "invalid_request",
  "unknown",
] as const
export type SseErrorCode = (typeof SSE_ERROR_CODE_VALUES)[number]

export const isSseErrorCode = (code: unknown): code is SseErrorCode =>
  SSE_ERROR_CODE_VALUES.some((known) => known === code)

export const toSseErrorCode = (code: unknown): SseErrorCode => (isSseErrorCode(code) ? code : "unknown")

interface SseFailure {
  readonly message: string
  /** The HTTP status, if the backend refused to open the stream. */
  readonly status?: number
  readonly code: SseErrorCode
  readonly retryable: boolean
  readonly cause?: unknown
}

/** Every stream fails with this error. Its reader decides whether to reconnect. */
export class SSEStreamError extends Data.TaggedError("SSEStreamError")<SseFailure> {
  constructor(failure: Partial<SseFailure> & { readonly message: string }) {
    super({ code: "unknown", retryable: true, ...failure })
  }
}
