import { Atom } from "effect/reactivity"
import type { MicrosoftConnectAttempt } from "#web/api/calendar/microsoft-oauth.ts"
import { toRead } from "#web/api/hooks/read.ts"
import { microsoftOAuthStatusQuery } from "../use-calendar-connection-status.ts"

export const ATTEMPT_REREAD_MIN_MS = 2000
export const ATTEMPT_REREAD_MAX_MS = 60_000
export const ATTEMPT_REREAD_SLACK_MS = 1000

/** Null for an attempt that has settled. Both times are the server's, so the page's clock doesn't matter. */
export const attemptRereadDelayMs = (attempt: Pick<MicrosoftConnectAttempt, "serverNow" | "settlesBy"> | null) => {
  if (!attempt?.settlesBy) return null
  const settlesInMs = Date.parse(attempt.settlesBy) - Date.parse(attempt.serverNow) || 0
  return Math.min(ATTEMPT_REREAD_MAX_MS, Math.max(ATTEMPT_REREAD_MIN_MS, settlesInMs + ATTEMPT_REREAD_SLACK_MS))
}

/** While it is mounted, reads the status again when the running attempt should have settled. */
export const microsoftAttemptRereadAtom = Atom.make((get) => {
  const { data, error, isRefreshing } = toRead(get(microsoftOAuthStatusQuery))
  const delayMs = data && !error && !isRefreshing ? attemptRereadDelayMs(data.attempt) : null
  if (delayMs === null) return
  const timer = setTimeout(() => get.refresh(microsoftOAuthStatusQuery), delayMs)
  get.addFinalizer(() => clearTimeout(timer))
})
