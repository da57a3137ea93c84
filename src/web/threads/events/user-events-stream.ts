import { Option } from "effect"
import { useEffect, useEffectEvent } from "react"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { type SseSubscription, subscribeSse } from "#web/api/streams/subscribe-sse.ts"
import type { UserThreadEvent } from "#web/api/threads/thread-events.ts"
import { makeReconnectBackoff } from "#web/base/reconnect-backoff.ts"
import { decodeUserEvent, type ThreadListChange } from "./user-event.ts"

const FIRST_BACKOFF_MS = 1000
const MAX_BACKOFF_MS = 30_000
export const USER_EVENTS_RESET_AFTER_OPEN_MS = 10_000
export const USER_EVENTS_REOPEN_THROTTLE_MS = 10_000
export const USER_EVENTS_VISIBLE_REFRESH_MS = 30_000

interface Deps {
  readonly subscribe: typeof subscribeSse
  readonly random: () => number
  readonly onThreadListChange: (change: ThreadListChange) => void
  readonly onNavEvent: (event: UserThreadEvent) => void
}

/** A timer that is pending at most once. */
const makeSingleTimer = () => {
  let handle: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    clearTimeout(handle)
    handle = undefined
  }
  const start = (work: () => void, delayMs: number) => {
    cancel()
    handle = setTimeout(() => {
      handle = undefined
      work()
    }, delayMs)
  }
  return { start, cancel, isPending: () => handle !== undefined }
}

/**
 * Follows the user's thread events until the result is called, and never gives up. Wherever events may have been
 * missed (the stream was down, the window hidden) it reports a change of the list, so that the list is read again.
 */
export const followUserEvents = ({ subscribe, random, onThreadListChange, onNavEvent }: Deps): (() => void) => {
  const reconnect = makeSingleTimer()
  const backoffReset = makeSingleTimer()
  const throttledRefresh = makeSingleTimer()
  const backoff = makeReconnectBackoff({ minMs: FIRST_BACKOFF_MS, maxMs: MAX_BACKOFF_MS, random })
  let subscription: SseSubscription
  let refreshedAt = -Infinity
  let hasOpened = false
  let hasFailed = false

  const refresh = (isFirstOpen = false) => {
    throttledRefresh.cancel()
    refreshedAt = Date.now()
    onThreadListChange({ workspaceListChanged: false, ...(isFirstOpen && { isFirstOpen }) })
  }

  /** A stream that keeps dropping must not make every window load its list each time. */
  const refreshThrottled = () => {
    if (throttledRefresh.isPending()) return
    const remainingMs = refreshedAt + USER_EVENTS_REOPEN_THROTTLE_MS - Date.now()
    if (remainingMs > 0) throttledRefresh.start(refresh, remainingMs)
    else refresh()
  }

  const onOpen = () => {
    if (hasOpened) refreshThrottled()
    else refresh(!hasFailed)
    hasOpened = true
    backoffReset.start(backoff.reset, USER_EVENTS_RESET_AFTER_OPEN_MS)
  }

  const onEvent = (data: string) => {
    backoff.reset()
    const decoded = Option.getOrNull(decodeUserEvent(data))
    if (decoded?.kind === "threadList") onThreadListChange(decoded.event)
    else if (decoded) onNavEvent(decoded.event)
  }

  const onEnd = () => {
    backoffReset.cancel()
    hasFailed = true
    if (!reconnect.isPending()) reconnect.start(connect, backoff.nextWaitMs())
  }

  const connect = () => {
    subscription = subscribe(`${API_V1_PREFIX}/threads/user-events`, { onOpen, onEvent, onDone: onEnd, onError: onEnd })
  }

  const onVisibilityChange = () => {
    if (document.visibilityState === "visible" && Date.now() - refreshedAt >= USER_EVENTS_VISIBLE_REFRESH_MS) refresh()
  }

  connect()
  document.addEventListener("visibilitychange", onVisibilityChange)
  return () => {
    document.removeEventListener("visibilitychange", onVisibilityChange)
    for (const timer of [reconnect, backoffReset, throttledRefresh]) timer.cancel()
    subscription.close()
  }
}

/** Mounted once in each window. */
export const useUserEventsStream = (
  onThreadListChange: Deps["onThreadListChange"],
  onNavEvent?: Deps["onNavEvent"],
): void => {
  const reportChange = useEffectEvent(onThreadListChange)
  const reportEvent = useEffectEvent((event: UserThreadEvent) => onNavEvent?.(event))
  useEffect(
    () =>
      followUserEvents({
        subscribe: subscribeSse,
        random: Math.random,
        onThreadListChange: (change) => reportChange(change),
        onNavEvent: (event) => reportEvent(event),
      }),
    [],
  )
}
