import { useAtomRefresh } from "@effect/atom-react"
import { Option, Schema } from "effect"
import { useEffect } from "react"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { SessionEvent } from "#contract/session/session-event.ts"
import { currentUserAtom } from "#web/account/current-user.ts"
import { followStream } from "#web/api/streams/follow-stream.ts"
import type { RetryPolicy } from "#web/api/streams/retry-policy.ts"
import { subscribeSseOfEitherFraming } from "#web/api/streams/subscribe-sse.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"

export const WEB_SESSION_EVENTS_PATH = `${API_V1_PREFIX}/session-events/stream`
export const SESSION_EVENTS_MIN_BACKOFF_MS = 1000
export const SESSION_EVENTS_MAX_BACKOFF_MS = 30_000
export const SESSION_EVENTS_STABLE_MS = 10_000

const RETRY: RetryPolicy = {
  firstMs: SESSION_EVENTS_MIN_BACKOFF_MS,
  maxMs: SESSION_EVENTS_MAX_BACKOFF_MS,
  jitter: 1,
  resetAfterOpenMs: SESSION_EVENTS_STABLE_MS,
}

const decodeEvent = Schema.decodeUnknownOption(Schema.fromJsonString(SessionEvent))

interface Collaborators {
  readonly refreshUser: () => void
  readonly subscribe?: typeof subscribeSseOfEitherFraming
  readonly random?: () => number
}

/** Keeps one connection while the tab is visible and none while it is hidden. Returns the function that ends it. */
export const followSessionEvents = ({
  refreshUser,
  subscribe = subscribeSseOfEitherFraming,
  random = Math.random,
}: Collaborators): (() => void) => {
  let stop: (() => void) | undefined
  let isCatchUpOwed = false

  /**
   * Reloads the user, who may have changed while there was no connection. A failed read counts as a sign-out, and a
   * laptop wakes up before its network does: while offline, this waits until the stream has opened.
   */
  const catchUp = (): void => {
    isCatchUpOwed = !navigator.onLine
    if (!isCatchUpOwed) refreshUser()
  }

  const close = (): void => {
    stop?.()
    stop = undefined
  }

  const connect = (): void => {
    if (document.hidden) return
    stop = followStream<string>(
      {
        connect: (callbacks) => subscribe(WEB_SESSION_EVENTS_PATH, callbacks),
        retry: { ...RETRY, givesWay: () => !isCatchUpOwed },
        random,
      },
      {
        onOpen: () => {
          if (isCatchUpOwed) catchUp()
        },
        onEvent: (data) => {
          if (Option.getOrNull(decodeEvent(data))?._tag === "organization_changed") refreshUser()
        },
      },
    )
  }

  const onVisibilityChange = (): void => {
    if (document.hidden) return close()
    if (stop) return
    catchUp()
    connect()
  }

  connect()
  document.addEventListener("visibilitychange", onVisibilityChange)
  return () => {
    document.removeEventListener("visibilitychange", onVisibilityChange)
    close()
  }
}

/**
 * Applies a change of the user's organization in a browser tab. In the desktop app the main process follows the stream.
 */
export const useWebSessionEvents = (): void => {
  const refreshUser = useAtomRefresh(currentUserAtom)
  useEffect(() => (isDesktopApp() ? undefined : followSessionEvents({ refreshUser })), [refreshUser])
}
