/*
 * Serves the navigation and event requests for threads from the array in `world`. Navigation
 * requests start from the caller's own threads and split them by `pinnedAt`, so a thread is in
 * either `pinned` or `recents`. A pin change writes to the thread in place and then sends
 * `pins_changed` on the owner's "threads" stream, the one that the subscription reads.
 */
import { Effect, Stream } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { ThreadNotFound } from "#web/api/threads/thread-errors.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { serve } from "./serving.ts"
import type { Thread } from "./world.ts"

/**
 * Compares the times as text, which gives the right order only while they share one ISO format.
 */
const newestFirst = (one: Thread, other: Thread) => other.lastMessageAt.localeCompare(one.lastMessageAt)

const threadNav = serve(ThreadNavGroup, ({ world }) => {
  // An effect, not a list: it reads the caller and filters again on each run.
  const ownThreads = Effect.map(CurrentUser, ({ id }) => world.threads.filter(({ ownerId }) => ownerId === id))
  const setPin = Effect.fn(function* (threadId: string, pinnedAt: string | null) {
    const thread = (yield* ownThreads).find(({ id }) => id === threadId)
    if (!thread) return yield* new ThreadNotFound({ message: "There is no such thread." })
    thread.pinnedAt = pinnedAt
    yield* world.send({ to: thread.ownerId, stream: "threads", event: { type: "pins_changed" } })
  })
  return {
    getThreadNav: () =>
      Effect.map(ownThreads, (threads) => ({
        pinned: threads.flatMap(({ id, pinnedAt, title, unread }) =>
          pinnedAt === null ? [] : [{ kind: "thread" as const, id, title, unread, pinnedAt, workspaceId: null }],
        ),
        recents: threads
          .filter(({ pinnedAt }) => pinnedAt === null)
          .toSorted(newestFirst)
          .map(({ id, lastMessageAt, title, unread }) => ({ id, title, unread, lastMessageAt, workspaceId: null })),
        nextCursor: null,
      })),
    pinThread: ({ params }) => setPin(params.id, new Date(world.now()).toISOString()),
    // `Effect.ignore` drops ThreadNotFound, so unpinning an unknown thread succeeds while pinning
    // one fails.
    unpinThread: ({ params }) => Effect.ignore(setPin(params.id, null)),
  }
})

const threads = serve(ThreadsGroup, ({ world }) => ({
  subscribeUserThreadEvents: () =>
    Effect.map(CurrentUser, ({ id }) =>
      Stream.map(world.eventsTo(id, "threads"), (data) => ({ type: "event" as const, data })),
    ),
}))

export const threadHandlers = [threadNav, threads]
