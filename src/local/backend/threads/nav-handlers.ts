import { Effect, Order, Schema } from "effect"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { type ThreadNav, type ThreadNavParams, ThreadReadStateJson } from "#web/api/threads/thread-nav.ts"
import { serve } from "../serving.ts"
import { listedThreads, ownThread } from "./own-threads.ts"
import type { Thread } from "./thread-store.ts"

const NAV_PAGE_SIZE = 30

/** The cursor contains the position itself, so it stays valid if its thread is deleted or moves in the list. */
const placeOf = ({ id, lastMessageAt, unread }: Thread): ThreadReadStateJson => ({
  unread,
  lastMessageAt: new Date(lastMessageAt),
  id,
})

/** Unread threads first, then by latest activity, then by id. The sidebar sorts in the same order between requests. */
const navOrder = Order.flip(Order.Struct({ unread: Order.Boolean, lastMessageAt: Order.Date, id: Order.String }))

const rowOf = ({ id, title, unread, workspaceId }: Thread) => ({ id, title, unread, workspaceId })

const navOf = (threads: ReadonlyArray<Thread>, { cursor, limit = NAV_PAGE_SIZE }: ThreadNavParams): ThreadNav => {
  const rest = threads
    .filter((thread) => thread.pinnedAt === null && (!cursor || navOrder(placeOf(thread), cursor) > 0))
    .toSorted(Order.mapInput(navOrder, placeOf))
  const recents = rest.slice(0, limit)
  return {
    pinned: threads
      .flatMap((thread) =>
        thread.pinnedAt === null ? [] : [{ kind: "thread" as const, ...rowOf(thread), pinnedAt: thread.pinnedAt }],
      )
      .toSorted((one, other) => Date.parse(other.pinnedAt) - Date.parse(one.pinnedAt)),
    recents: recents.map((thread) => ({ ...rowOf(thread), lastMessageAt: thread.lastMessageAt })),
    nextCursor: rest.length > limit ? Schema.encodeSync(ThreadReadStateJson)(placeOf(recents.at(-1)!)) : null,
  }
}

export const navHandlers = serve(ThreadNavGroup, ({ world }) => {
  const setPinned = (id: string, pinned: boolean) =>
    Effect.map(ownThread(world, id), (thread) => world.threads.setPinned(thread, pinned))
  return {
    getThreadNav: ({ query }) => Effect.map(listedThreads(world), (threads) => navOf(threads, query)),
    pinThread: ({ params }) => setPinned(params.id, true),
    // Also succeeds for a thread that doesn't exist, since that isn't pinned either.
    unpinThread: ({ params }) => Effect.ignore(setPinned(params.id, false)),
    markThreadRead: ({ params, payload: { upTo } }) =>
      Effect.map(ownThread(world, params.id), (thread) => {
        world.threads.markRead(thread, upTo === undefined ? undefined : Date.parse(upTo))
        return { lastReadAt: thread.lastReadAt, unread: thread.unread }
      }),
  }
})
