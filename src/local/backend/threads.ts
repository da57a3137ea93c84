import { Effect, Layer, Stream } from "effect"
import { HttpApiBuilder } from "effect/http-api"
import { CurrentUser } from "#web/api/authorization.ts"
import { ThreadNotFound } from "#web/api/thread-nav.ts"
import { OrvoApi } from "./api.ts"
import { Backend } from "./services.ts"
import type { Thread } from "./world.ts"

const newestFirst = (one: Thread, other: Thread) => other.lastMessageAt.localeCompare(one.lastMessageAt)

const threadNav = HttpApiBuilder.group(
  OrvoApi,
  "threadNav",
  Effect.fn(function* (handlers) {
    const { world } = yield* Backend
    const ownThreads = Effect.map(CurrentUser, ({ id }) => world.threads.filter(({ ownerId }) => ownerId === id))
    const setPin = Effect.fn(function* (threadId: string, pinnedAt: string | null) {
      const thread = (yield* ownThreads).find(({ id }) => id === threadId)
      if (!thread) return yield* new ThreadNotFound({ message: "There is no such thread." })
      thread.pinnedAt = pinnedAt
      yield* world.send({ to: thread.ownerId, stream: "threads", event: { type: "pins_changed" } })
    })
    return handlers
      .handle("getThreadNav", () =>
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
      )
      .handle("pinThread", ({ params }) => setPin(params.id, new Date(world.now()).toISOString()))
      .handle("unpinThread", ({ params }) => Effect.ignore(setPin(params.id, null)))
  }),
)

const threads = HttpApiBuilder.group(
  OrvoApi,
  "threads",
  Effect.fn(function* (handlers) {
    const { world } = yield* Backend
    return handlers.handle("subscribeUserThreadEvents", () =>
      Effect.map(CurrentUser, ({ id }) =>
        Stream.map(world.eventsTo(id, "threads"), (data) => ({ type: "event" as const, data })),
      ),
    )
  }),
)

export const ThreadsLive = Layer.mergeAll(threadNav, threads)
