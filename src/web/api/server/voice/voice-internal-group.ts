/*
 * Declares the two POST endpoints that a voice agent calls, both under the API prefix and behind
 * one bearer-token middleware. The middleware either fails with VoiceAgentUnauthorized or provides
 * a VoiceAgentSession, from which handlers learn the room, thread, user and organization.
 * Transcripts arrive as a checked payload for a room in the path, while agent messages declare no
 * payload and are answered with plain text.
 */
import { Context, Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiMiddleware, HttpApiSchema, HttpApiSecurity } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { RateLimited } from "../../common/shared-errors.ts"
import { taggedErrorBodyAt } from "../../common/tagged-error-body.ts"
import type { AgentConfig } from "../domain/voice-domain.ts"
import { VoiceAgentUnauthorized } from "../../voice/voice-errors.ts"
import { VoiceStatusOk, VoiceTranscriptIngest } from "../../voice/voice.ts"

/** The room and the user for whom the calling agent speaks. */
export class VoiceAgentSession extends Context.Service<
  VoiceAgentSession,
  Pick<AgentConfig, "roomId" | "threadId" | "userId" | "organizationId">
>()("orvo/api/VoiceAgentSession") {}

/**
 * An implementation must supply the session for each request it lets through, since the handlers'
 * types rely on it.
 */
export class VoiceAgentAuth extends HttpApiMiddleware.Service<VoiceAgentAuth, { provides: VoiceAgentSession }>()(
  "orvo/api/VoiceAgentAuth",
  { security: { bearer: HttpApiSecurity.bearer }, error: VoiceAgentUnauthorized },
) {}

/**
 * The middleware already declares this error for both endpoints, so their own error bodies name it
 * as an exception.
 */
const except = ["VoiceAgentUnauthorized"]

/** Called by the voice agent, with its session token as the bearer token, and never by the web app. */
export class VoiceInternalGroup extends HttpApiGroup.make("voiceInternal")
  .add(
    HttpApiEndpoint.post("ingestTranscript", "/voice/:roomId/transcript", {
      params: { roomId: UuidText },
      payload: VoiceTranscriptIngest,
      success: VoiceStatusOk,
      error: taggedErrorBodyAt(404, { except }),
    }),
    HttpApiEndpoint.post("sendVoiceAgentMessage", "/voice/agent/messages", {
      success: Schema.String.pipe(HttpApiSchema.asText()),
      error: [RateLimited, taggedErrorBodyAt(503, { except })],
    }),
  )
  .middleware(VoiceAgentAuth)
  .prefix(API_V1_PREFIX) {}
