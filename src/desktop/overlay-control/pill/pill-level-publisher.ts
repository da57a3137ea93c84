import type { Cancel, Schedule } from "../../common/timers.ts"
import { makeThrottle, type Publisher } from "./throttle.ts"

export const SILENCE_SETTLE_MS = 600

/**
 * Throttles audio levels, and skips one that hasn't changed. None arrive during silence, so a final 0 is sent to flatten
 * the waveform.
 */
export const makePillLevelPublisher = ({
  scheduleTimeout,
  sendLevel,
}: {
  readonly sendLevel: (level: number) => void
  readonly scheduleTimeout: Schedule
}): Publisher<number> => {
  let cancelSettle: Cancel | null = null
  let sent: number | null = null

  const throttle = makeThrottle<number>({
    scheduleTimeout,
    send: (level) => {
      cancelSettle?.()
      cancelSettle = level === 0 ? null : scheduleTimeout(() => throttle.sendNow(0), SILENCE_SETTLE_MS)
      if (level !== sent) sendLevel((sent = level))
    },
  })

  return {
    publish: throttle.publish,
    dispose: () => {
      throttle.dispose()
      cancelSettle?.()
    },
  }
}
