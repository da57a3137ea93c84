/** A clock with timers that tests advance by hand, for code that takes its clock and timers as arguments. */
export const makeManualClock = (start = 0) => {
  let time = start
  let timers: Array<{ readonly at: number; readonly callback: () => void }> = []
  // Waits for several turns of the event loop, because tasks may yield or wake others.
  const settle = async () => {
    for (let turn = 0; turn < 8; turn++) await new Promise((resolve) => setImmediate(resolve))
  }
  return {
    now: (): number => time,
    pendingTimers: (): number => timers.length,
    schedule: (callback: () => void, ms: number): (() => void) => {
      const timer = { at: time + ms, callback }
      timers.push(timer)
      return () => void (timers = timers.filter((other) => other !== timer))
    },
    /** The computer sleeps: time passes, but timers that become due run only afterwards, with the next `advance`. */
    sleep: (ms: number): void => void (time += ms),
    /** Runs the timers that become due, in order, and lets promises settle after each. */
    advance: async (ms: number): Promise<void> => {
      const end = time + ms
      await settle()
      for (;;) {
        const next = timers.filter(({ at }) => at <= end).toSorted((one, other) => one.at - other.at)[0]
        if (!next) break
        timers = timers.filter((other) => other !== next)
        time = Math.max(time, next.at)
        next.callback()
        await settle()
      }
      time = end
    },
  }
}
