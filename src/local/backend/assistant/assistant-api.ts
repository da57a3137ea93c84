/*
 * Gathers the handlers of the assistant's endpoints, one entry for each served group, into a
 * single read-only list for the backend to serve.
 */
import type { Served } from "../serving.ts"
import { agentHandlers } from "./handlers/agent-handlers.ts"
import { feedbackHandlers } from "./handlers/feedback-handlers.ts"
import { messageHandlers } from "./handlers/message-handlers.ts"
import { suggestionHandlers } from "./handlers/suggestion-handlers.ts"

export const assistantApi: ReadonlyArray<Served> = [
  agentHandlers,
  messageHandlers,
  suggestionHandlers,
  feedbackHandlers,
]
