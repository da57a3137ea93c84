/*
 * Keeps a stream of the user's events open while the hook is mounted, and turns it into two kinds
 * of report: changes of the thread list and single navigation events. `followStream` connects and
 * retries; its openings lead to a refresh, at once or throttled, and its frames are decoded and
 * passed on. Reopenings and the window's visibility share the time of the last refresh, so a
 * refresh for one reason puts off the next for the other.
 */
import { Option } from "effect"
import { useEffect, useEffectEvent } from "react"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { followStream } from "#web/api/streams/follow-stream.ts"
import type { RetryPolicy } from "#web/api/streams/retry-policy.ts"
import { subscribeSse } from "#web/api/streams/subscribe-sse.ts"
import type { UserThreadEvent } from "#web/api/threads/thread-events.ts"
import { decodeUserEvent, type ThreadListChange } from "./user-event.ts"

export const USER_EVENTS_RESET_AFTER_OPEN_MS = 10_000
export const USER_EVENTS_REOPEN_THROTTLE_MS = 10_000
export const USER_EVENTS_VISIBLE_REFRESH_MS = 30_000

/**
 * With the longest jitter the waits are 1, 2, 4, 8, 16 and then 30 s, until an event or a lasting
 * stream starts them over.
 */
const RETRY: RetryPolicy = {
  firstMs: 1000,
  maxMs: 30_000,
  jitter: 1,
  resetAfterOpenMs: USER_EVENTS_RESET_AFTER_OPEN_MS,
  resetOnEvent: true,
  givesWay: () => true,
}

interface Deps {
  readonly subscribe: typeof subscribeSse
  readonly random: () => number
  readonly onThreadListChange: (change: ThreadListChange) => void
  readonly onNavEvent: (event: UserThreadEvent) => void
}

/**
 * Follows the user's thread events until the result is called, and never gives up. Wherever events may have been
 * missed (the stream was down, the window hidden) it reports a change of the list, so that the list is read again.
 */
export const followUserEvents = ({ subscribe, random, onThreadListChange, onNavEvent }: Deps): (() => void) => {
  // Defined only while a refresh is waiting, which is how later reopenings know to join it.
  let throttledRefresh: ReturnType<typeof setTimeout> | undefined
  // Before the first refresh, any elapsed time counts as long enough.
  let refreshedAt = -Infinity
  // Differs from `isReopen`, which is also true for a first open that follows failed attempts.
  let hasOpened = false

  const refresh = (isFirstOpen = false) => {
    // A refresh for another reason takes the place of the waiting one, so the list isn't read
    // twice.
    clearTimeout(throttledRefresh)
    // Without this, `refreshThrottled` would take the fired timer for a waiting one and never
    // refresh again.
    throttledRefresh = undefined
    refreshedAt = Date.now()
    onThreadListChange({ workspaceListChanged: false, ...(isFirstOpen && { isFirstOpen }) })
  }

  /** A stream that keeps dropping must not make every window load its list each time. */
  const refreshThrottled = () => {
    if (throttledRefresh !== undefined) return
    const remainingMs = refreshedAt + USER_EVENTS_REOPEN_THROTTLE_MS - Date.now()
    // A refresh at 0 s and a reopening at 1 s leave 9 s to wait. The timer passes no argument, so
    // this is never reported as a first open.
    if (remainingMs > 0) throttledRefresh = setTimeout(refresh, remainingMs)
    else refresh()
  }

  const onOpen = (isReopen: boolean) => {
    if (hasOpened) refreshThrottled()
    else refresh(!isReopen)
    hasOpened = true
  }

  const onEvent = (data: string) => {
    // A frame that decodes to nothing is dropped without a report.
    const decoded = Option.getOrNull(decodeUserEvent(data))
    if (decoded?.kind === "threadList") onThreadListChange(decoded.event)
    else if (decoded) onNavEvent(decoded.event)
  }

  const onVisibilityChange = () => {
    if (document.visibilityState === "visible" && Date.now() - refreshedAt >= USER_EVENTS_VISIBLE_REFRESH_MS) refresh()
  }

  const stop = followStream<string>(
    { connect: (callbacks) => subscribe(`${API_V1_PREFIX}/threads/user-events`, callbacks), retry: RETRY, random },
    { onOpen, onEvent },
  )
  document.addEventListener("visibilitychange", onVisibilityChange)
  return () => {
    document.removeEventListener("visibilitychange", onVisibilityChange)
    // A waiting refresh would otherwise still report after the stop.
    clearTimeout(throttledRefresh)
    stop()
  }
}

/** Mounted once in each window. */
export const useUserEventsStream = (
  onThreadListChange: Deps["onThreadListChange"],
  onNavEvent?: Deps["onNavEvent"],
): void => {
  // Effect events call the latest callbacks, so the effect needs no dependencies and a new
  // callback doesn't reopen the stream.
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
