/*
 * Describes how the event stream of a call is opened, decoded and retried, and which failures end
 * it for good. The retry rule and the log message both ask the same function about a failure, so
 * what is logged agrees with what happens. The session uses it too, to decide whether the user
 * sees an error.
 */
import { Schema } from "effect"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { DetectionEvent, FeedbackClearedEvent, SuggestionEvent } from "#web/api/assistance/whisper-events.ts"
import { WhisperFeedbackWire } from "#web/api/assistance/whisper.ts"
import { connectionOf, type StreamSource } from "#web/api/streams/follow-stream.ts"
import type { StreamFailure } from "#web/api/streams/retry-policy.ts"
import { streamSseEvents } from "#web/api/streams/stream-sse-events.ts"

export const WHISPER_RECONNECT_BASE_MS = 1000
export const WHISPER_RECONNECT_MAX_MS = 30_000
export const WHISPER_RECONNECT_JITTER_MS = 1000
export const WHISPER_ATTEMPTS_RESET_MS = 30_000
/**
 * Sets of unknown, so that the undefined status or code of a missing failure can be looked up
 * without a check.
 */
export const TERMINAL_STREAM_STATUSES: ReadonlySet<unknown> = new Set([400, 401, 403, 404])
export const TERMINAL_STREAM_CODES: ReadonlySet<unknown> = new Set(["not_found", "invalid_request", "defect"])

/**
 * Either match is enough: a 404 without a code is terminal, and so is the code "defect" without a
 * status. Null is not, since undefined is in neither set.
 */
export const isTerminalStreamError = (failure: StreamFailure | null): boolean =>
  TERMINAL_STREAM_STATUSES.has(failure?.status) || TERMINAL_STREAM_CODES.has(failure?.code)

const EVENT_TYPES = ["suggestion", "detection", "feedback", "feedback_cleared"]

/** Told apart by their fields. */
const WhisperEvent = Schema.Union([SuggestionEvent, DetectionEvent, FeedbackClearedEvent, WhisperFeedbackWire])

/** The suggestions, detections and feedback of a call. It reconnects only while the call is live. */
export const whisperSource = (
  botSessionId: string,
  isCallLive: () => boolean,
): StreamSource<typeof WhisperEvent.Type> => {
  const url = `${API_V1_PREFIX}/whisper/sessions/${encodeURIComponent(botSessionId)}/events`
  return {
    connect: connectionOf((onOpen) => streamSseEvents({ url, schema: WhisperEvent, eventTypes: EVENT_TYPES, onOpen })),
    retry: {
      firstMs: WHISPER_RECONNECT_BASE_MS,
      maxMs: WHISPER_RECONNECT_MAX_MS,
      addedJitterMs: WHISPER_RECONNECT_JITTER_MS,
      resetAfterOpenMs: WHISPER_ATTEMPTS_RESET_MS,
      // Asks about the call at the time of the failure, so one that has ended since the connection
      // opened isn't reconnected.
      shouldRetry: (failure) => !isTerminalStreamError(failure) && isCallLive(),
    },
  }
}

export const logWhisperFailure = (botSessionId: string, failure: StreamFailure | null): void => {
  if (!failure) return
  const outlook = isTerminalStreamError(failure) ? "not reconnecting" : "will reconnect while the call is live"
  console.warn(`SSE stream failed; ${outlook}`, { stream: "whisper", botSessionId, ...failure })
}
