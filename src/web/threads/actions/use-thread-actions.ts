/*
 * Sends the writes that create, rename, move and remove threads, and offers them through
 * `useThreadActions` as functions that return promises. The changes carry the shared reactivity
 * keys, so that queries under those keys load again. Creating goes through `createThreadOnce`,
 * which can recognise a thread that was made although its answer was lost. Removing also steers
 * `pendingArchivesAtom`, which hides the thread before the backend has answered.
 */
import { RegistryContext, useAtomSet } from "@effect/atom-react"
import { Effect } from "effect"
import { use, useMemo } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { timeLimit } from "#web/api/client/failures.ts"
import { makeCreateOnce } from "#web/api/hooks/create-once.ts"
import { sendOrConfirm } from "#web/api/hooks/write.ts"
import type { CreateThreadRequest, MeetingThreadRequest } from "#web/api/threads/thread-requests.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { type StartedThread, useRecordThreadStarted } from "../nav/open-thread.ts"
import { THREADS_REACTIVITY_KEYS as reactivityKeys, threadNavQuery } from "../thread-queries.ts"
import { resolveUserLocale, resolveUserTimezone } from "../user-locale.ts"
import { beginArchive, confirmArchive, pendingArchivesAtom, revertArchive } from "./pending-archives.ts"

const createThread = ApiClient.mutation(ThreadsGroup, "createThread")
const getOrCreateMeetingThread = ApiClient.mutation(ThreadsGroup, "getOrCreateMeetingThread")
/**
 * Only reads, like `readThread` below, so both are called without reactivity keys.
 */
const listMessages = ApiClient.mutation(ThreadsGroup, "listMessages")
const readThread = ApiClient.mutation(ThreadsGroup, "getThread")
const updateThread = ApiClient.mutation(ThreadsGroup, "updateThread")
const moveThread = ApiClient.mutation(ThreadsGroup, "moveThread")
const deleteThread = ApiClient.mutation(ThreadsGroup, "deleteThread")

export type CreateThreadOptions = Omit<CreateThreadRequest, "userTimezone" | "userLocale">

/** What belongs to a first message is sent only with one. */
const creationBody = ({ title, workspaceId, content, ...turn }: CreateThreadOptions): CreateThreadRequest => {
  // Both fields are sent as null when they are not given.
  const thread = { title: title ?? null, workspaceId: workspaceId ?? null }
  // Empty content counts as no message: `{ content: "", modality: "voice" }` becomes `{ title:
  // null, workspaceId: null }`.
  if (!content) return thread
  const userTimezone = resolveUserTimezone()
  const userLocale = resolveUserLocale()
  return { ...thread, content, ...turn, ...(userTimezone && { userTimezone }), ...(userLocale && { userLocale }) }
}

/** After this time the message can be sent again. */
const CREATE_LIMIT = "1 minute"

/** An older thread may have moved onto the list's first page, and many begin with the same quick prompt. */
const LOST_THREAD_MAX_AGE_MS = 3_600_000

const createThreadOnce = makeCreateOnce({
  key: "thread",
  // The promise is wrapped in an effect so that `timeLimit` can bound it, and is then run as a
  // promise again.
  send: (options: CreateThreadOptions): Promise<StartedThread> => {
    const create = Effect.promise(() => createThread({ payload: creationBody(options), reactivityKeys }))
    return Effect.runPromise(timeLimit(CREATE_LIMIT)(create))
  },
  query: threadNavQuery,
  // The list gives the time of the last message, not of creation. An old thread with a new message
  // therefore looks new here, which is why `isMadeFrom` goes by the date of the first message.
  itemsOf: ({ recents }) => recents.map((thread) => ({ ...thread, createdAt: thread.lastMessageAt })),
  // Tells whether a listed thread came from these options. The workspace is compared first, which
  // spares a request for threads that can't match.
  isMadeFrom: async ({ id, workspaceId }, options) => {
    if (workspaceId !== (options.workspaceId ?? null)) return false
    const [first] = (await listMessages({ path: { id }, urlParams: { limit: "1" } })).items
    // A first message "Hello" from two hours ago is 7,200,000 ms old, over the limit of 3,600,000,
    // so its thread is not taken for the new one even though the content is equal.
    const isRecent = !first || Date.now() - Date.parse(first.createdAt) < LOST_THREAD_MAX_AGE_MS
    return isRecent && first?.content === options.content
  },
})

/** Each operation settles with the backend's answer, and leaves it to the caller to tell the user of a failure. */
export const useThreadActions = () => {
  const registry = use(RegistryContext)
  const recordStarted = useRecordThreadStarted()
  const setArchives = useAtomSet(pendingArchivesAtom)
  return useMemo(
    () => ({
      // The thread is recorded only once it exists; a failed creation rejects before that.
      create: async (options: CreateThreadOptions = {}) => {
        const thread = await createThreadOnce(registry, options)
        recordStarted(thread)
        return thread
      },

      getOrCreateForMeeting: ({ workspaceId = null, ...meeting }: MeetingThreadRequest) =>
        getOrCreateMeetingThread({ payload: { ...meeting, workspaceId }, reactivityKeys }),

      rename: (id: string, title: string) => updateThread({ path: { id }, payload: { title }, reactivityKeys }),

      // The second function settles an unclear outcome by reading the thread: the move counts as
      // made if it is in the wanted workspace.
      move: (id: string, workspaceId: string | null) =>
        sendOrConfirm(
          () => moveThread({ path: { id }, payload: { workspaceId }, reactivityKeys }),
          async () => (await readThread({ path: { id } })).workspaceId === workspaceId,
        ),

      remove: async (id: string): Promise<void> => {
        setArchives((map) => beginArchive(map, id))
        try {
          await deleteThread({ path: { id }, reactivityKeys })
        } catch (error) {
          // A thread that is already gone is what the caller wanted, so this case goes on to the
          // confirmation below. For other errors the thread is shown again before the caller
          // learns of the failure.
          if (errorTagOf(error) !== "ThreadNotFound") {
            setArchives((map) => revertArchive(map, id))
            throw error
          }
        }
        setArchives((map) => confirmArchive(map, id))
      },
    }),
    [recordStarted, registry, setArchives],
  )
}
