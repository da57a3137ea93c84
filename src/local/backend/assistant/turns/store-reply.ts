/*
 * Turns a finished reply into stored state. The reply's own writes come before its message, which
 * refers to the artifacts they return, and a held tool call comes after it, because its checkpoint
 * is kept under the message's id.
 */
import { randomUUID } from "node:crypto"
import type { UsageOperation } from "#web/api/usage/usage.ts"
import type { Message } from "../../threads/thread-store.ts"
import type { Reply, Turn } from "./turn.ts"

export interface ReplyOptions {
  /** The operation under which usage is recorded. Defaults to "chat". */
  readonly operation?: UsageOperation
  /** The message whose approval request this reply continues. */
  readonly resumesMessageId?: string
}

const orNull = <Item>(items: ReadonlyArray<Item>) => (items.length > 0 ? items : null)

/** Carries out the reply's writes, stores its message and records the usage. */
export const storeReply = (turn: Turn, reply: Reply, { operation = "chat", resumesMessageId }: ReplyOptions) => {
  const { person, steps, thread, timeZone, world } = turn
  // Joined before the reply is added to the thread, so that its text isn't counted as part of its
  // own prompt.
  const prompt = thread.messages.map(({ content }) => content).join("\n")
  const usage = world.usage.record({ userId: person.id, operation, prompt, reply: reply.text })
  const { agendaRef = null, artifacts = [] } = reply.save?.() ?? {}
  const message: Message = world.threads.addMessage(thread, {
    role: "assistant",
    content: reply.text,
    actions: orNull(reply.actions ?? []),
    artifactIds: orNull(artifacts.map(({ id }) => id)),
    toolCalls: orNull(steps.map(({ args, toolName }) => ({ id: randomUUID(), toolName, args }))),
    sourceRefs: orNull(steps.flatMap(({ sources = [] }) => sources)),
    resumesMessageId: resumesMessageId ?? null,
    agendaRef,
  })
  // Keeps the time zone for the turn that resumes the call, and the time from which checkpointOf
  // measures the checkpoint's age.
  if (reply.heldCall) {
    world.assistant.checkpoints.set(message.id, {
      ...reply.heldCall,
      threadId: thread.id,
      heldAt: world.now(),
      timeZone,
    })
  }
  if (thread.isUntitled) world.threads.giveTitle(thread, reply.title ?? thread.title)
  return { message, artifacts, usage }
}
