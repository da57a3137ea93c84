/*
 * Lets a user send a message to the assistant, follow or replay the reply, and cancel it. Sending
 * checks in turn that the thread is the caller's, that nothing runs in it and that the switches
 * don't refuse, and then starts a turn whose events are streamed back. The other endpoints find
 * the generation by thread id in the assistant store, so a second client can follow a reply that
 * another request started.
 */
import { Effect, Stream } from "effect"
import { AIProviderRejected, AIProviderUnavailable, ContextTooLarge } from "#web/api/agent/agent-errors.ts"
import { AgentGroup } from "#web/api/agent/agent-group.ts"
import { RateLimited } from "#web/api/common/shared-errors.ts"
import { serve } from "../../serving.ts"
import { withSseCode } from "../../sse-code.ts"
import { ownThread } from "../../threads/own-threads.ts"
import type { RunningTurn } from "../turns/generate-reply.ts"
import { startTurn } from "../turns/run-turn.ts"
import type { Refusal } from "../turns/switches.ts"

const REFUSALS = {
  rate_limited: new RateLimited({ message: "Too many messages in a short time." }),
  unavailable: new AIProviderUnavailable({ message: "The assistant can't be reached." }),
  contention: new AIProviderUnavailable({
    message: "Your message wasn't sent, because Orvo was answering another one in this thread.",
    reason: "contention",
  }),
  context_too_large: new ContextTooLarge({ message: "This conversation is too long to continue. Start a new thread." }),
  rejected: new AIProviderRejected({ message: "The assistant rejected this request." }),
} satisfies Record<Refusal, unknown>

/**
 * The code is set before the failure, since nothing chained after a failed effect would run. A
 * refusal's own name serves as its code, except that `rejected` is sent as `invalid_request`.
 */
const refuse = (refusal: Refusal) =>
  Effect.andThen(withSseCode(refusal === "rejected" ? "invalid_request" : refusal), Effect.fail(REFUSALS[refusal]))

const DONE = Stream.succeed({ _tag: "$done" } as const)

/**
 * A dropped sender gets the first `count` events and no `$done`: with a count of 3, the stream
 * stops after the third event. The generation itself isn't ended here, so it can still be
 * replayed.
 */
const sendersStream = ({ droppedAfter, generation }: RunningTurn, isDropped: boolean) =>
  isDropped
    ? Stream.unwrap(Effect.promise(() => droppedAfter.then((count) => Stream.take(generation.events, count))))
    : Stream.concat(generation.events, DONE)

export const agentHandlers = serve(AgentGroup, ({ world }) => {
  const { assistant } = world

  /** These endpoints declare no "not found" error, so another user's thread is treated as one in which nothing runs. */
  const inOwnThread = <A>(id: string, read: (threadId: string) => A | undefined) =>
    Effect.match(ownThread(world, id), { onSuccess: (thread) => read(thread.id), onFailure: () => undefined })

  const replay = ({ params }: { readonly params: { readonly id: string } }) =>
    Effect.map(inOwnThread(params.id, assistant.replayableIn), (generation) =>
      Stream.concat(generation?.events ?? Stream.empty, DONE),
    )

  return {
    sendAgentMessage: Effect.fnUntraced(function* ({ payload }) {
      const thread = yield* Effect.tapError(ownThread(world, payload.threadId), () => withSseCode("not_found"))
      // Before any refusal. Otherwise a client that reconnects would get the previous reply as the answer to this
      // message.
      assistant.forgetEndedIn(thread.id)
      if (assistant.runningIn(thread.id)) return yield* refuse("contention")
      // Taken after the contention check, so a message that finds the thread busy takes no plan.
      const plan = assistant.switches.takePlan()
      if (plan.refuse) return yield* refuse(plan.refuse)
      return sendersStream(startTurn(world, thread, payload, plan), plan.dropAt !== undefined)
    }),
    subscribeThreadGeneration: replay,
    subscribeGeneration: replay,
    activeThreadGeneration: ({ params }) =>
      Effect.map(inOwnThread(params.id, assistant.runningIn), (running) => ({ generationId: running?.id ?? null })),
    cancelAgentGeneration: Effect.fnUntraced(function* ({ payload }) {
      const running = yield* inOwnThread(payload.threadId, assistant.runningIn)
      if (!running) return { outcome: "not_active" as const }
      // Leaves the generation running, so a client can't read this outcome as proof that it has
      // stopped.
      if (!assistant.switches.confirmsCancel) return { outcome: "unconfirmed" as const }
      running.end({ _tag: "canceled" })
      return { outcome: "cancelled" as const }
    }),
  }
})
