import type { ArtifactRef } from "#web/api/agent/agent-stream-event.ts"
import type { Message } from "../../threads/thread-store.ts"
import type { Generation } from "./generation.ts"
import { type ReplyOptions, storeReply } from "./store-reply.ts"
import type { TurnPlan, TurnPoint } from "./switches.ts"
import type { Reply, Turn } from "./turn.ts"

export type TurnEnding =
  | {
      readonly outcome: "completed"
      readonly message: Message
      readonly artifacts: ReadonlyArray<ArtifactRef>
      /** The connectors and calendars that were used for the reply. */
      readonly providers: ReadonlyArray<string>
      readonly skillId: string | null
      readonly unmet: Reply["unmet"]
      readonly isRemark: boolean
    }
  | { readonly outcome: "failed"; readonly reason: string }
  | { readonly outcome: "canceled" }

export interface RunningTurn {
  readonly generation: Generation
  readonly ended: Promise<TurnEnding>
  /** Resolves when a test drops the sender's stream, with the number of events sent until then. */
  readonly droppedAfter: Promise<number>
}

const FAILURE = "Orvo couldn't finish this reply."

/** Splits the text into words, each with the whitespace before it. */
const tokensOf = (text: string): ReadonlyArray<string> => text.match(/\s*\S+|\s+/g) ?? []

/** Emits a reply's events. Yields the delays between them (in ms) and the points at which a test can intervene. */
function* perform(
  generation: Generation,
  turn: Turn,
  compose: (turn: Turn) => Reply,
  options: ReplyOptions,
  onStored: (ending: TurnEnding) => void,
): Generator<number | TurnPoint, void> {
  const { emit } = generation
  const { pace } = turn.world.assistant.switches
  yield "start"
  emit({ _tag: "generation_started" })
  yield pace.thinkMs

  const reply = compose(turn)
  for (const [index, { label, provider, toolName }] of turn.steps.entries()) {
    const id = `step-${index + 1}`
    emit({ _tag: "work_start", id, name: toolName, label })
    if (index === 0) yield "work"
    yield pace.stepMs
    emit({ _tag: "work_end", id, ...(provider && { providers: [provider] }) })
  }

  const tokens = tokensOf(reply.text)
  for (const [index, content] of tokens.entries()) {
    emit({ _tag: "token", content })
    if (index === Math.floor((tokens.length - 1) / 2)) yield "text"
    yield pace.tokenMs
  }
  yield "before-metadata"

  // The message must be stored first: when a client receives the metadata, it treats the reply as complete and reloads.
  const { artifacts, message, usage } = storeReply(turn, reply, options)
  const providers = [...new Set(turn.steps.flatMap(({ provider }) => provider ?? []))]
  const { isRemark = false, skillId = null, unmet } = reply
  onStored({ outcome: "completed", message, artifacts, providers, skillId, unmet, isRemark })
  const { completionTokens: outputTokens, promptTokens: inputTokens } = usage
  emit({
    _tag: "metadata",
    modelUsed: usage.model,
    finishReason: reply.heldCall ? "tool-calls" : "stop",
    tokenUsage: { inputTokens, outputTokens, totalTokens: inputTokens + outputTokens, cachedInputTokens: 0 },
    artifacts,
    actions: message.actions,
    traceId: generation.id,
  })
  yield "after-metadata"
  generation.end({ _tag: "completed" })
}

/** Starts generating a reply in the turn's thread. It runs to its end even if no client reads its stream. */
export const generateReply = (
  turn: Turn,
  compose: (turn: Turn) => Reply,
  options: ReplyOptions,
  plan: TurnPlan,
): RunningTurn => {
  const { thread, world } = turn
  const generation = world.assistant.beginGeneration(thread.id)
  const dropped = Promise.withResolvers<number>()
  let stored: TurnEnding | undefined
  const beats = perform(
    generation,
    turn,
    (it) => plan.reply ?? compose(it),
    options,
    (ending) => (stored = ending),
  )

  const disturbAt = (point: TurnPoint): "stalled" | undefined => {
    if (plan.dropAt === point) dropped.resolve(generation.eventCount())
    if (plan.failAt === point) {
      generation.end({
        _tag: "failed",
        reason: FAILURE,
        code: "provider_error",
        ...(plan.isFinal && { retryable: false }),
      })
    }
    if (plan.loseAt === point) {
      generation.end({ _tag: "failed", reason: FAILURE, code: "producer_lost" }, { lost: true })
      world.assistant.forgetEndedIn(thread.id)
    }
    return plan.stallAt === point ? "stalled" : undefined
  }

  const play = (): void => {
    if (!world.threads.all.includes(thread)) generation.end({ _tag: "canceled" })
    try {
      while (generation.isRunning()) {
        const { value: beat = 0 } = beats.next()
        if (typeof beat === "string" && disturbAt(beat) === "stalled") return world.assistant.switches.stall(play)
        if (typeof beat === "number" && beat > 0) return void world.after(beat, play)
      }
    } catch (error) {
      // This runs in a timer callback, where an uncaught error would end the whole backend.
      console.error("The local assistant failed:", error)
      generation.end({ _tag: "failed", reason: FAILURE, code: "provider_error" })
    }
  }
  world.after(0, play)

  const ended = generation.ended.then(
    (last): TurnEnding =>
      stored ?? (last._tag === "failed" ? { outcome: "failed", reason: last.reason } : { outcome: "canceled" }),
  )
  return { generation, ended, droppedAfter: dropped.promise }
}
