/*
 * Serves the requests about threads and their messages. Handlers first resolve the caller's own
 * thread or workspace, which fails the request before anything is written, then change the thread
 * through `world.threads`, and finally convert it with `toWire`. The store publishes the events
 * for these writes, and the two subscriptions at the end deliver them.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import type { MessageWire } from "#web/api/threads/message.ts"
import { calendarEventIdFromThreadKey } from "#web/api/threads/thread-key.ts"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { startTurn } from "../assistant/turns/run-turn.ts"
import { enveloped } from "../events.ts"
import { callersOwn } from "../ownership.ts"
import { cursorPage, searchPage } from "../pages.ts"
import { serve } from "../serving.ts"
import { listedThreads, ownThread, ownWorkspaceId } from "./own-threads.ts"
import type { Thread } from "./thread-store.ts"

const MADE_UP_TITLE_MAX = 60

/**
 * Takes the first line after trimming, so "\n Hello \nthere" gives "Hello " and blank content
 * gives "New thread".
 */
const titleFrom = (content: string) => content.trim().split("\n", 1)[0]!.slice(0, MADE_UP_TITLE_MAX) || "New thread"

export const threadHandlers = serve(ThreadsGroup, ({ world }) => {
  // The organization isn't stored on a thread but looked up through its owner, who must therefore
  // exist in `world.people`.
  const organizationOf = ({ ownerId }: Thread) => world.people.byId.get(ownerId)!.organizationId
  const toWire = (thread: Thread): ThreadWire => {
    const { createdAt, externalKey, id, lastMessageAt, ownerId: userId, status, title, updatedAt, workspaceId } = thread
    const organizationId = organizationOf(thread)
    return { id, organizationId, title, userId, workspaceId, status, externalKey, createdAt, updatedAt, lastMessageAt }
  }
  // Adds the two ids that stored messages leave out.
  const messagesOf = (thread: Thread): ReadonlyArray<MessageWire> =>
    thread.messages.map((message) => ({ ...message, threadId: thread.id, organizationId: organizationOf(thread) }))

  return {
    createThread: Effect.fnUntraced(function* ({ payload }) {
      const { attachments, content = "" } = payload
      // Must come before the thread is added, or a request with an unknown workspace would leave a
      // thread behind.
      const workspaceId = yield* ownWorkspaceId(world, payload.workspaceId)
      const title = payload.title?.trim()
      // A title of only spaces trims to an empty string and counts as absent. `isUntitled` marks
      // the made-up title as replaceable.
      const naming = title ? { title } : { title: titleFrom(content), isUntitled: true }
      const thread = world.threads.add({ ownerId: (yield* CurrentUser).id, workspaceId, ...naming })
      // Blank content without attachments starts no turn, so the thread stays empty.
      if (content.trim() || attachments?.length) startTurn(world, thread, { ...payload, content })
      return toWire(thread)
    }),
    getOrCreateMeetingThread: Effect.fnUntraced(function* ({ payload }) {
      const workspaceId = yield* ownWorkspaceId(world, payload.workspaceId)
      const fields = { ownerId: (yield* CurrentUser).id, title: payload.title, workspaceId }
      const { created, thread } = world.threads.forMeeting(payload.calendarEventId, fields)
      return { ...toWire(thread), created }
    }),
    // Searches all of the caller's threads, including archived ones. An event without a thread
    // adds no entry to the result.
    resolveMeetingThreadsByAnchor: ({ query }) =>
      Effect.map(callersOwn(world.threads.all), (own) =>
        query.calendarEventId.flatMap((calendarEventId) =>
          own
            .filter(({ externalKey }) => calendarEventIdFromThreadKey(externalKey) === calendarEventId)
            .map(({ id }) => ({ calendarEventId, threadId: id })),
        ),
      ),
    listThreads: ({ query }) =>
      Effect.map(listedThreads(world), (threads) => {
        // Without a workspace in the query, every listed thread is wanted.
        const wanted = threads.filter(({ workspaceId }) => !query.workspaceId || workspaceId === query.workspaceId)
        return cursorPage(wanted.map(toWire), query)
      }),
    listThreadsPaginated: ({ query }) =>
      Effect.map(listedThreads(world), (threads) => searchPage(threads.map(toWire), query, ({ title }) => title)),
    getThread: ({ params }) => Effect.map(ownThread(world, params.id), toWire),
    updateThread: ({ params, payload: { status, title } }) =>
      Effect.map(ownThread(world, params.id), (thread) => {
        // Omitted fields are filled with their current values. An unchanged title keeps
        // `isUntitled`, so changing only the status doesn't make a placeholder permanent.
        world.threads.change(thread, { title: title?.trim() ?? thread.title, status: status ?? thread.status })
        return toWire(thread)
      }),
    moveThread: Effect.fnUntraced(function* ({ params, payload }) {
      const thread = yield* ownThread(world, params.id)
      // The workspace is checked while the arguments are built, so a failure leaves the thread
      // where it was. An absent id moves it out of its workspace.
      world.threads.change(thread, { workspaceId: yield* ownWorkspaceId(world, payload.workspaceId) })
      return toWire(thread)
    }),
    // `remove` can be passed on its own because it doesn't use `this`.
    deleteThread: ({ params }) => Effect.map(ownThread(world, params.id), world.threads.remove),
    listMessages: ({ params, query }) =>
      Effect.map(ownThread(world, params.id), (thread) => cursorPage(messagesOf(thread), query)),
    // Messages are published under the thread's id, so ownership has to be checked before
    // subscribing.
    subscribeThreadEvents: ({ params }) =>
      ownThread(world, params.id).pipe(
        Effect.flatMap(({ id }) => world.eventsTo(id, "messages")),
        Effect.map(enveloped("event")),
      ),
    // This stream is keyed by the user's id instead, and so covers all their threads.
    subscribeUserThreadEvents: () =>
      Effect.flatMap(CurrentUser, ({ id }) => Effect.map(world.eventsTo(id, "threads"), enveloped("event"))),
  }
})
