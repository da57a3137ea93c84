import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

/** The ticket opens one socket at `/dictation/stream/` + ticket. It is a credential: never logged, never shown. */
export const DictationTicket = Schema.Struct({ ticket: Schema.String, expiresAt: Schema.String })
export type DictationTicket = typeof DictationTicket.Type

export const DictationTranscriptFrame = Schema.Struct({
  type: Schema.Literal("transcript"),
  /** False for a guess that the next frame replaces. */
  isFinal: Schema.Boolean,
  text: Schema.String,
})
export type DictationTranscriptFrame = typeof DictationTranscriptFrame.Type

export const DictationControlFrame = Schema.Struct({ type: Schema.Literals(["finish", "cancel"]) })
export type DictationControlFrame = typeof DictationControlFrame.Type

export class DictationRateLimited extends apiError<DictationRateLimited>()("DictationRateLimited", 429) {}

export class DictationUnavailable extends apiError<DictationUnavailable>()("DictationUnavailable", 503) {}
