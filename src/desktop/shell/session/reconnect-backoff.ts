import { type Cancel, type Schedule, scheduleTimeout } from "../../common/timers.ts"
import { computeBackoffDelay } from "../backend/backoff-delay.ts"

export const RECONNECT_BASE_DELAY_MS = 1000
export const RECONNECT_MAX_DELAY_MS = 30_000
export const RECONNECT_STABLE_MS = 10_000

export interface ReconnectBackoffOptions {
  readonly stableMs?: number
  readonly random?: () => number
  readonly scheduleTimeout?: Schedule
}

export interface ReconnectBackoff {
  readonly attempt: number
  /**
   * A random delay below a growing limit, so that clients don't all reconnect at once after a restart of the backend.
   */
  readonly nextDelay: () => number
  /** Only a connection that lasts resets the delay, so that a backend that drops every connection isn't flooded. */
  readonly markOpen: () => void
  readonly markClosed: () => void
  readonly reset: () => void
  readonly dispose: () => void
}

export const createReconnectBackoff = (options: ReconnectBackoffOptions = {}): ReconnectBackoff => {
  const { random = Math.random, scheduleTimeout: schedule = scheduleTimeout, stableMs = RECONNECT_STABLE_MS } = options
  let attempt = 0
  let cancelStability: Cancel | undefined

  const reset = (): void => void (attempt = 0)
  const markClosed = (): void => {
    cancelStability?.()
    cancelStability = undefined
  }

  return {
    get attempt() {
      return attempt
    },
    nextDelay: () => random() * computeBackoffDelay(attempt++, RECONNECT_BASE_DELAY_MS, RECONNECT_MAX_DELAY_MS),
    markOpen: () => {
      markClosed()
      cancelStability = schedule(reset, stableMs)
    },
    markClosed,
    reset,
    dispose: markClosed,
  }
}
