import type { Effect } from "effect"
import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import { internalError } from "../../common/api-error.ts"
import type { AuthenticatedUser } from "../../common/authorization.ts"
import type { TranscriptSegments } from "./replay-then-live.ts"

export class TranscriptBusError extends internalError<TranscriptBusError>()("TranscriptBusError") {}

export class TranscriptHistoryUnavailable extends internalError<TranscriptHistoryUnavailable>()(
  "TranscriptHistoryUnavailable",
) {}

export interface TranscriptSessionAuthorizer<Refusal> {
  /** Fails for a user who may not read the session's transcript, and otherwise returns what records the session. */
  readonly authorize: (
    sessionId: string,
    user: AuthenticatedUser,
  ) => Effect.Effect<{ readonly source: "bot" | "desktop" }, Refusal>
}

export interface TranscriptBusProvider {
  /**
   * Buffers every segment from this moment on, even before the first `next`, until `return` is called on its iterator.
   */
  readonly subscribe: (
    sessionId: string,
    organizationId: string,
  ) => Effect.Effect<TranscriptSegments, TranscriptBusError>
  readonly replayComplete: (
    sessionId: string,
    organizationId: string,
  ) => Effect.Effect<ReadonlyArray<TranscriptSegmentMessage>, TranscriptBusError>
}

export interface TranscriptHistoryReader {
  readonly readHistory: (
    sessionId: string,
    organizationId: string,
  ) => Effect.Effect<ReadonlyArray<TranscriptSegmentMessage>, TranscriptHistoryUnavailable>
}
