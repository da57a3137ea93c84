import type { Cancel, Schedule } from "../../common/timers.ts"

/** About 30 messages a second, since a window can't usefully draw more. */
const MIN_SEND_INTERVAL_MS = 33

export interface Publisher<A> {
  readonly publish: (value: A) => void
  readonly dispose: () => void
}

export interface Throttle<A> extends Publisher<A> {
  /** Sends immediately, even during a cooldown, and starts a new one. */
  readonly sendNow: (value: A) => void
}

/** Sends a value immediately unless a cooldown is running. Then only the newest value is sent when that ends. */
export const makeThrottle = <A>(options: {
  readonly send: (value: A) => void
  /** A value for which this returns false is skipped and starts no cooldown. */
  readonly isWorthSending?: (value: A) => boolean
  readonly scheduleTimeout: Schedule
}): Throttle<A> => {
  let disposed = false
  let cancelCooldown: Cancel | null = null
  let pending: { readonly value: A } | null = null

  const sendNow = (value: A): void => {
    cancelCooldown?.()
    cancelCooldown = options.scheduleTimeout(endCooldown, MIN_SEND_INTERVAL_MS)
    options.send(value)
  }

  const publish = (value: A): void => {
    if (disposed) return
    if (cancelCooldown) pending = { value }
    else if (options.isWorthSending?.(value) ?? true) sendNow(value)
  }

  const endCooldown = (): void => {
    const waiting = pending
    cancelCooldown = null
    pending = null
    if (waiting) publish(waiting.value)
  }

  return {
    publish,
    sendNow,
    dispose: () => {
      disposed = true
      pending = null
      cancelCooldown?.()
    },
  }
}
