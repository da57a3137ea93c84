import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX, Authorization } from "./authorization.ts"

/** The ticket opens one socket at `/dictation/stream/` + ticket. It is a credential: never logged, never shown. */
export const DictationTicket = Schema.Struct({ ticket: Schema.String, expiresAt: Schema.String })

export const DictationTranscriptFrame = Schema.Struct({
  type: Schema.Literal("transcript"),
  /** False for a guess that the next frame replaces. */
  isFinal: Schema.Boolean,
  text: Schema.String,
})
export type DictationTranscriptFrame = typeof DictationTranscriptFrame.Type

export const DictationControlFrame = Schema.Struct({ type: Schema.Literals(["finish", "cancel"]) })

export class DictationGroup extends HttpApiGroup.make("dictation")
  .add(HttpApiEndpoint.post("startDictationSession", "/dictation/session", { success: DictationTicket }))
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
