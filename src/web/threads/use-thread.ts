import { useCallback } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { Page } from "#web/api/hooks/later-pages.ts"
import type { Read } from "#web/api/hooks/read.ts"
import { useCursorPages } from "#web/api/hooks/use-cursor-pages.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { MessageWire } from "#web/api/threads/message.ts"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { threadQuery } from "./thread-queries.ts"

const THREAD_FAILED = new Error("Failed to load thread")
const MESSAGES_FAILED = new Error("Failed to load messages")
const OLDER_MESSAGES_FAILED = "Failed to load older messages"

const NO_MESSAGES: ReadonlyArray<MessageWire> = []

export const latestMessagesQuery = (id: string) =>
  ApiClient.query(ThreadsGroup, "listMessages", { path: { id }, urlParams: { direction: "backward" } })

const listMessages = ApiClient.mutation(ThreadsGroup, "listMessages")

/** Pages are walked backward, from the id of the oldest message so far. */
const toPage = ({ hasMore, items, nextCursor }: Page<MessageWire> & { readonly hasMore: boolean }) => ({
  items,
  nextCursor: hasMore ? (items[0]?.id ?? nextCursor) : null,
})
const idOf = ({ id }: MessageWire) => id

const isMissing = ({ error }: Read<unknown>) => errorTagOf(error) === "ThreadNotFound"
const hasNothingToShow = ({ data, error }: Read<unknown>) => error !== null && data === undefined

export interface ThreadState {
  readonly thread: ThreadWire | null
  /** Oldest first. */
  readonly messages: ReadonlyArray<MessageWire>
  readonly hasMoreMessages: boolean
  readonly isLoading: boolean
  readonly isMessagesLoading: boolean
  /** Only when there is nothing to show: a failed refresh keeps the data and retries by itself. */
  readonly error: Error | null
  /** The reason for `error` is that the thread doesn't exist, so trying again won't help. */
  readonly isNotFound: boolean
  readonly loadOlderMessages: () => void
  readonly loadOlderError: string | null
  readonly isLoadingOlder: boolean
  /** Reloads the thread and its latest page. Older messages stay as they are, because the user may be reading them. */
  readonly refresh: () => void
}

/** One thread with its latest page of messages, and older pages on request. With null nothing is read. */
export const useThread = (threadId: string | null): ThreadState => {
  const thread = useQuery(threadId === null ? null : threadQuery(threadId))

  const fetchPage = useCallback(
    (cursor: string) =>
      listMessages({ path: { id: threadId! }, urlParams: { cursor, direction: "backward" } }).catch((error) => {
        console.error(OLDER_MESSAGES_FAILED, error)
        throw error
      }),
    [threadId],
  )
  const pages = useCursorPages(threadId === null ? null : latestMessagesQuery(threadId), {
    toPage,
    keyOf: idOf,
    fetchPage,
    afterRefresh: "keep",
    prepend: true,
  })

  const isNotFound = isMissing(thread) || isMissing(pages)
  const threadError = isNotFound || hasNothingToShow(thread) ? THREAD_FAILED : null
  const { refresh: refreshThread } = thread
  const { loadMore, refresh: refreshMessages } = pages
  return {
    thread: isNotFound ? null : (thread.data ?? null),
    messages: isNotFound ? NO_MESSAGES : pages.items,
    hasMoreMessages: !isNotFound && pages.hasMore,
    isLoading: !isNotFound && (thread.isLoading || pages.isLoading),
    isMessagesLoading: !isNotFound && pages.isLoading,
    error: threadError ?? (hasNothingToShow(pages) ? MESSAGES_FAILED : null),
    isNotFound,
    loadOlderMessages: useCallback(() => {
      if (!isNotFound) loadMore()
    }, [isNotFound, loadMore]),
    loadOlderError: pages.loadMoreFailed ? OLDER_MESSAGES_FAILED : null,
    isLoadingOlder: pages.isLoadingMore,
    refresh: useCallback(() => {
      refreshThread()
      refreshMessages()
    }, [refreshThread, refreshMessages]),
  }
}
