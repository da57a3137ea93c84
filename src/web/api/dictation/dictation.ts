import { Duration, Schema } from "effect"
import { apiError, internalError } from "../common/api-error.ts"

export const DICTATION_AUDIO_BITS_PER_SECOND = 128_000

/** After this time the client finishes a dictation by itself. */
export const DICTATION_MAX_DURATION = Duration.minutes(5)

/** Only clean after the client has asked to finish: before that, every close is a failure. */
export const DICTATION_CLEAN_CLOSE_CODES: ReadonlyArray<number> = [1000, 1001, 1005]

/** Used when a close event has no code. */
export const DICTATION_ABNORMAL_CLOSE_CODE = 1006

/** The ticket opens one socket at `/dictation/stream/` + ticket. It is a credential: never logged, never shown. */
export const DictationTicket = Schema.Struct({ ticket: Schema.String, expiresAt: Schema.String })
export type DictationTicket = typeof DictationTicket.Type

export const DictationTranscriptFrame = Schema.Struct({
  type: Schema.Literal("transcript"),
  /** False for an interim result, which the next frame replaces. */
  isFinal: Schema.Boolean,
  text: Schema.String,
})
export type DictationTranscriptFrame = typeof DictationTranscriptFrame.Type

export const DictationControlFrame = Schema.Struct({ type: Schema.Literals(["finish", "cancel"]) })
export type DictationControlFrame = typeof DictationControlFrame.Type

export class DictationRateLimited extends apiError<DictationRateLimited>()("DictationRateLimited", 429) {}

export class DictationUnavailable extends apiError<DictationUnavailable>()("DictationUnavailable", 503) {}

export class DictationTicketInvalid extends apiError<DictationTicketInvalid>()("DictationTicketInvalid", 401) {}

export class DictationSessionActive extends apiError<DictationSessionActive>()("DictationSessionActive", 409) {}

export class DictationUpgradeRequired extends apiError<DictationUpgradeRequired>()("DictationUpgradeRequired", 426) {}

// Failures of a running dictation. The client sees only that the socket closes.

export class TranscriptionFailed extends internalError<TranscriptionFailed>()("TranscriptionFailed") {}

export class ClientConnectionFailed extends internalError<ClientConnectionFailed>()("ClientConnectionFailed") {}

export class DictationSlotLost extends internalError<DictationSlotLost>()("DictationSlotLost") {}
