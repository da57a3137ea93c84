import type { Cancel, Schedule } from "../../common/timers.ts"

/** About thirty a second: more than that no window can usefully draw. */
const MIN_SEND_INTERVAL_MS = 33

export interface Publisher<A> {
  readonly publish: (value: A) => void
  readonly dispose: () => void
}

export interface Throttle<A> extends Publisher<A> {
  /** Sends also during a cooldown, and starts a new one. */
  readonly sendNow: (value: A) => void
}

/** Sends at once when it has been quiet, and otherwise only the newest value when the cooldown ends. */
export const makeThrottle = <A>(options: {
  readonly send: (value: A) => void
  /** A value that isn't worth sending starts no cooldown. */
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
