import { Effect, Stream } from "effect"
import type { SseErrorCode, SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { AgentGroup } from "#web/api/agent/agent-group.ts"
import type { AgentCancelOutcome } from "#web/api/agent/agent-requests.ts"
import type { AgentStreamEvent } from "#web/api/agent/agent-stream-event.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { failureText, ParseError, ResponseError, timeLimit } from "#web/api/client/failures.ts"
import { reportUnexpectedApiFailure } from "#web/api/client/unexpected-failure.ts"
import type { Modality } from "#web/api/common/modality.ts"
import { brokenStream } from "#web/api/streams/sse-body.ts"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import type { MessageWire } from "#web/api/threads/message.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { resolveUserLocale, resolveUserTimezone } from "#web/threads/user-locale.ts"
import { isLastQuestion, type SentMessage } from "./stored-turn.ts"

export const SEND_PATH = "/agent/messages"

/** Limits the requests that tell what became of a turn. */
export const LIVENESS_TIMEOUT_MS = 10_000

export type GenerationStream = Stream.Stream<AgentStreamEvent, SSEStreamError>

export interface UserTurn {
  readonly content: string
  readonly modality: Modality
  readonly attachments: ReadonlyArray<MessageAttachmentInput>
}

/** Refusals that a backend in good health gives. */
export const EXPECTED_REFUSALS: ReadonlySet<SseErrorCode> = new Set([
  "rate_limited",
  "unavailable",
  "context_too_large",
])

const reportSendFailure = ({ code, message, status = 0 }: SSEStreamError): void => {
  if (EXPECTED_REFUSALS.has(code)) return
  reportUnexpectedApiFailure({ status, message }, { method: "POST", url: API_V1_PREFIX + SEND_PATH })
}

export const sendAgentMessage = (threadId: string, workspaceId: string | null, turn: UserTurn): GenerationStream => {
  const { attachments, content, modality } = turn
  const [userTimezone, userLocale] = [resolveUserTimezone(), resolveUserLocale()]
  const payload = {
    threadId,
    content,
    modality,
    workspaceId,
    ...(attachments.length > 0 && { attachments }),
    ...(userTimezone !== null && { userTimezone }),
    ...(userLocale !== null && { userLocale }),
  }
  return ApiClient.stream(AgentGroup, "sendAgentMessage", { payload }).pipe(
    Stream.tapError((error) => Effect.sync(() => reportSendFailure(error))),
  )
}

/** Replays the thread's running or just-ended generation from its first event. */
export const subscribeThreadGeneration = (id: string): GenerationStream =>
  ApiClient.stream(AgentGroup, "subscribeThreadGeneration", { path: { id } })

const listMessages = (id: string) =>
  ApiClient.call(ThreadsGroup, "listMessages", { path: { id }, urlParams: { direction: "backward" } })

const isRepliedTo = (id: string, sent: SentMessage) =>
  listMessages(id).pipe(
    Effect.map(({ items }) => isLastQuestion(items, sent)),
    Effect.mapError(brokenStream),
  )

/**
 * The replay, or nothing when the message never arrived and the replay is that of an earlier turn. The backend stores a
 * message before it begins the reply, so asking at the first event is never too early.
 */
export const subscribeToReplyOf = (id: string, sent: SentMessage): GenerationStream =>
  subscribeThreadGeneration(id).pipe(
    Stream.takeWhileEffect((_event, index) => (index === 0 ? isRepliedTo(id, sent) : Effect.succeed(true))),
  )

export const readStoredMessages = (id: string, limitMs: number): Promise<ReadonlyArray<MessageWire>> =>
  runInSession(timeLimit(limitMs)(listMessages(id))).then(({ items }) => items)

/** What a message's cards say by now, for a click on one whose answer was lost. */
export const readStoredCards = async (threadId: string, messageId: string) => {
  const messages = await readStoredMessages(threadId, LIVENESS_TIMEOUT_MS)
  return messages.find(({ id }) => id === messageId)?.actions ?? []
}

export const isGenerationActive = (id: string, limitMs = Infinity): Promise<boolean> =>
  runInSession(timeLimit(limitMs)(ApiClient.call(AgentGroup, "activeThreadGeneration", { path: { id } }))).then(
    ({ generationId }) => generationId !== null,
  )

const cancelFailureText = (error: unknown): string => {
  if (error instanceof ParseError) return `Cancel response decode failed: ${error.message}`
  return `Cancel failed: ${error instanceof ResponseError ? error.status : failureText(error)}`
}

export const cancelGeneration = (threadId: string, initiator: "user" | "give-up"): Promise<AgentCancelOutcome> =>
  runInSession(ApiClient.call(AgentGroup, "cancelAgentGeneration", { payload: { threadId, initiator } })).then(
    ({ outcome }) => outcome,
    (error: unknown) => Promise.reject(new Error(cancelFailureText(error), { cause: error })),
  )
