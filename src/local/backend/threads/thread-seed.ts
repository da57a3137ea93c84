/*
 * Fills the stores with prepared conversations in two passes. `seedThreads` creates each thread,
 * with its workspace if it has one, and backdates its messages from `now`. `attachSeededWork` runs
 * later, because it looks up artifacts and agendas by the ids of threads that must already exist.
 */
import { randomUUID } from "node:crypto"
import type { UserId } from "#contract/common/identifiers.ts"
import { chips } from "../assistant/intents/offers.ts"
import { mcpToolName } from "../assistant/knowledge/connector-access.ts"
import { dealSource } from "../assistant/knowledge/sources.ts"
import { isoTime, MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import { type Conversation, type Exchange, MARAS_CONVERSATIONS } from "./seeded-conversations.ts"
import type { Message, ThreadStore } from "./thread-store.ts"
import type { WorkspaceStore } from "./workspace-store.ts"

const MINUTES_BETWEEN_EXCHANGES = 3

/**
 * Builds the assistant's half of an exchange. Without deals both `sourceRefs` and `toolCalls` are
 * null, so a reply shows a search only if it has sources.
 */
const replyFields = ({ answer, chips: labels, deals }: Exchange) => ({
  content: answer,
  actions: labels ? [chips(...labels)] : null,
  sourceRefs: deals?.map(dealSource) ?? null,
  toolCalls: deals
    ? [
        {
          id: randomUUID(),
          toolName: mcpToolName("hubspot", "search_records"),
          args: { objectType: "deal", query: deals.length === 1 ? deals[0]!.company : "open" },
        },
      ]
    : null,
})

export const seedThreads = (
  { threads, workspaces }: { readonly threads: ThreadStore; readonly workspaces: WorkspaceStore },
  ownerId: UserId,
  now: number,
  conversations: ReadonlyArray<Conversation> = MARAS_CONVERSATIONS,
): void => {
  const ago = (minutes: number) => isoTime(now - minutes * MINUTE_MS)
  for (const { exchanges, is, minutesAgo, title, workspace: name } of conversations) {
    // Counts back from the last exchange. With `minutesAgo` 40 and two exchanges, the first is
    // answered 40 + 1 × 3 = 43 minutes ago and the second 40.
    const answeredAgo = (index: number) => minutesAgo + (exchanges.length - 1 - index) * MINUTES_BETWEEN_EXCHANGES
    // One minute before the first answer, which is also the time of the first question: 44 minutes
    // ago in that example.
    const createdAt = ago(answeredAgo(0) + 1)
    const workspaceId = name ? workspaces.add({ ownerId, name, createdAt }).id : null
    const pinnedAt = is === "pinned" ? ago(minutesAgo) : null
    const thread = threads.add({ ownerId, title, createdAt, workspaceId, pinnedAt })
    for (const [index, exchange] of exchanges.entries()) {
      threads.addMessage(thread, { role: "user", content: exchange.question, createdAt: ago(answeredAgo(index) + 1) })
      threads.addMessage(thread, { role: "assistant", ...replyFields(exchange), createdAt: ago(answeredAgo(index)) })
    }
    // Has to follow the messages, since each assistant message sets `unread` again.
    if (is !== "unread") threads.markRead(thread)
  }
}

/** Attaches the seeded artifacts and agendas to the last reply in their threads. The library must be seeded first. */
export const attachSeededWork = ({ agendas, library, threads }: World): void => {
  for (const { id, messages } of threads.all) {
    const reply = messages.at(-1)
    const artifactIds = library
      .inThread(id)
      .flatMap((artifact) => (artifact.sourceType === "thread" ? artifact.id : []))
    // Only an agenda in its "prep" phase is attached.
    const agenda = agendas.ofThread(id)
    const work: Partial<Message> = {
      ...(artifactIds.length > 0 && { artifactIds }),
      ...(agenda?.phase === "prep" && { agendaRef: { id: agenda.id, title: agenda.title } }),
    }
    // Replaces the message with a copy that has the new fields. A thread without messages is
    // skipped.
    if (reply) messages[messages.length - 1] = { ...reply, ...work }
  }
}
