import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { RateLimited } from "../common/shared-errors.ts"
import { taggedEventStream, withSseEvents } from "../streams/event-stream.ts"
import { ThreadNotFound } from "../threads/thread-errors.ts"
import { AIProviderRejected, AIProviderUnavailable, ContextTooLarge, StreamChunkError } from "./agent-errors.ts"
import {
  ActiveGeneration,
  CancelGenerationRequest,
  CancelGenerationResult,
  SendAgentMessageRequest,
} from "./agent-requests.ts"
import { AgentStreamEvent } from "./agent-stream-event.ts"

const params = { id: UuidText }
const generation = taggedEventStream(AgentStreamEvent)
const runningGeneration = { params, success: generation, error: StreamChunkError }

export class AgentGroup extends HttpApiGroup.make("agent")
  .add(
    withSseEvents(
      HttpApiEndpoint.post("sendAgentMessage", "/agent/messages", {
        payload: SendAgentMessageRequest,
        success: generation,
        error: [AIProviderUnavailable, AIProviderRejected, ContextTooLarge, RateLimited, ThreadNotFound],
      }),
      AgentStreamEvent,
    ),
    HttpApiEndpoint.post("cancelAgentGeneration", "/agent/cancel", {
      payload: CancelGenerationRequest,
      success: CancelGenerationResult,
    }),
    withSseEvents(
      HttpApiEndpoint.get("subscribeThreadGeneration", "/threads/:id/generation", runningGeneration),
      AgentStreamEvent,
    ),
    withSseEvents(
      HttpApiEndpoint.get("subscribeGeneration", "/agent/threads/:id/generation", runningGeneration),
      AgentStreamEvent,
    ),
    HttpApiEndpoint.get("activeThreadGeneration", "/threads/:id/active-generation", {
      params,
      success: ActiveGeneration,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
