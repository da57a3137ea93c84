import type { SseErrorCode, SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { MAX_MESSAGE_LENGTH } from "#web/api/threads/message-length.ts"

export interface TurnFailure {
  readonly message: string
  readonly retryable: boolean
}

/** Why a stream was given up, and what the user reads if the turn can't be recovered. */
export interface StreamLoss extends TurnFailure {
  readonly reason: "watchdog-timeout" | "no-metadata" | "stream-error"
  readonly error?: SSEStreamError
}

export const NOT_RETRYABLE_MESSAGE = "This request can't be completed. Trying again won't help."

export const UNREACHABLE_MESSAGE = `${PRODUCT_NAME} couldn't be reached. Check your connection and try again.`

export const STALLED: StreamLoss = {
  reason: "watchdog-timeout",
  message: `${PRODUCT_NAME} is taking longer than expected. Try again.`,
  retryable: true,
}

export const CUT_OFF: StreamLoss = {
  reason: "no-metadata",
  message: `${PRODUCT_NAME} lost the connection before the response finished. Try again.`,
  retryable: true,
}

const UNAVAILABLE_MESSAGE = `${PRODUCT_NAME} is having trouble connecting. Try again in a moment.`

const MESSAGES: Partial<Record<SseErrorCode, string>> = {
  rate_limited: `${PRODUCT_NAME} is busy, try again in a moment.`,
  unavailable: UNAVAILABLE_MESSAGE,
}

/** A gateway in front of the backend refuses with a page of HTML, or with JSON of its own. */
const GATEWAY_ANSWER = /^\s*[<{]/

const textOf = ({ cause, code, message }: SSEStreamError): string => {
  const known = MESSAGES[code]
  if (known) return known
  // An error with a cause didn't come from the backend. Its text is the browser's, such as "Failed to fetch".
  if (cause !== undefined) return UNREACHABLE_MESSAGE
  return GATEWAY_ANSWER.test(message) ? UNAVAILABLE_MESSAGE : message
}

export const lossOf = (error: SSEStreamError): StreamLoss => ({
  reason: "stream-error",
  message: error.retryable ? textOf(error) : NOT_RETRYABLE_MESSAGE,
  retryable: error.retryable,
  error,
})

/** Without "Try again": the message goes back to the composer, to be shortened there. */
export const tooLong = (length: number): TurnFailure => ({
  message: `Message is too long (${length.toLocaleString()} characters). Please shorten it to ${MAX_MESSAGE_LENGTH.toLocaleString()} characters or less.`,
  retryable: false,
})

/** The first line of an error, for a toast or a banner. */
export const errorHeadline = (message: string, maxLength: number): string => {
  const line = message.split("\n", 1)[0]!.trim()
  return line.length > maxLength ? `${line.slice(0, maxLength)}…` : line
}
