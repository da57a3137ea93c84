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
  /** Only where the backend refused to open the stream. */
  readonly status?: number
  readonly code: SseErrorCode
  readonly retryable: boolean
  readonly cause?: unknown
}

/** The one failure of every stream. Whether to open it again is its reader's decision. */
export class SSEStreamError extends Data.TaggedError("SSEStreamError")<SseFailure> {
  constructor(failure: Partial<SseFailure> & { readonly message: string }) {
    super({ code: "unknown", retryable: true, ...failure })
  }
}
