import { RegistryContext } from "@effect/atom-react"
import { use, useEffect, useRef, useSyncExternalStore } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { isConnectionTrouble } from "#web/api/client/failures.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { backoffMs } from "#web/api/streams/retry-policy.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { useAppendThreadEvent } from "../events/thread-event-log.ts"
import { useNewThreadEvents } from "../events/use-new-thread-events.ts"
import { newThreadIdAtom, openThreadAtom } from "./open-thread.ts"

const sendReadMark = ApiClient.mutation(ThreadNavGroup, "markThreadRead")

const subscribeToVisibility = (onChange: () => void): (() => void) => {
  document.addEventListener("visibilitychange", onChange)
  window.addEventListener("focus", onChange)
  window.addEventListener("blur", onChange)
  return () => {
    document.removeEventListener("visibilitychange", onChange)
    window.removeEventListener("focus", onChange)
    window.removeEventListener("blur", onChange)
  }
}

/** The desktop's main window is never throttled, and so its page counts as visible even while the window is hidden. */
const isShowing = (): boolean => (isDesktopApp() ? document.hasFocus() : document.visibilityState !== "hidden")

const usePublishOpenThread = (threadId: string, showing: boolean): void => {
  const registry = use(RegistryContext)

  useEffect(() => {
    registry.set(openThreadAtom, { threadId, showing })
    return () => registry.update(openThreadAtom, (open) => (open?.threadId === threadId ? null : open))
  }, [registry, threadId, showing])

  useEffect(() => {
    registry.update(newThreadIdAtom, (id) => (id === threadId ? id : null))
    // Decided after the update: the same thread may be opening again at another address.
    return () =>
      queueMicrotask(() => {
        if (registry.get(openThreadAtom)?.threadId === threadId) return
        registry.update(newThreadIdAtom, (id) => (id === threadId ? null : id))
      })
  }, [registry, threadId])
}

/** Marks a thread as read, and again until the backend has heard it: the reply's event doesn't come a second time. */
const makeReadMarker = (threadId: string, onRead: (lastReadAt: string) => void) => {
  let failures = 0
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false
  const mark = async (upTo?: string): Promise<void> => {
    clearTimeout(retryTimer)
    try {
      const { lastReadAt } = await sendReadMark({ path: { id: threadId }, payload: upTo === undefined ? {} : { upTo } })
      failures = 0
      onRead(lastReadAt)
    } catch (error) {
      console.warn("Failed to mark thread read", { error })
      if (isStopped || !isConnectionTrouble(error)) return
      clearTimeout(retryTimer)
      retryTimer = setTimeout(() => void mark(), backoffMs(READ_RETRY, failures++))
    }
  }
  const stop = () => {
    isStopped = true
    clearTimeout(retryTimer)
  }
  return { mark, stop }
}

/** For a thread's page: tells the sidebar which thread is open, and keeps it read while the user can see it. */
export const useThreadReadMarking = (threadId: string): void => {
  const showing = useSyncExternalStore(subscribeToVisibility, isShowing)
  const append = useAppendThreadEvent()
  const marker = useRef<ReturnType<typeof makeReadMarker>>(null)
  usePublishOpenThread(threadId, showing)

  useEffect(() => {
    if (!showing) return
    const own = makeReadMarker(threadId, (lastReadAt) => append({ type: "thread_read", threadId, lastReadAt }))
    marker.current = own
    void own.mark()
    return () => {
      own.stop()
      marker.current = null
    }
  }, [showing, threadId, append])

  useNewThreadEvents((events) => {
    // Said also after a gap in the events, which may have held a reply.
    if (events.some((event) => event.type === "thread_list_changed" && !event.isFirstOpen)) {
      return void marker.current?.mark()
    }
    const reply = events
      .filter((event) => event.type === "thread_activity")
      .findLast((activity) => activity.threadId === threadId && activity.fromOrvo)
    if (reply) void marker.current?.mark(reply.lastMessageAt)
  })
}
