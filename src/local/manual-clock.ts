/** Time that passes only when a test says so, for everything that takes its clock and its timers as arguments. */
export const makeManualClock = (start = 0) => {
  let time = start
  let timers: Array<{ readonly at: number; readonly callback: () => void }> = []
  // Several turns: a task that yields, or that wakes another one, goes on in the next.
  const settle = async () => {
    for (let turn = 0; turn < 8; turn++) await new Promise((resolve) => setImmediate(resolve))
  }
  return {
    now: (): number => time,
    schedule: (callback: () => void, ms: number): (() => void) => {
      const timer = { at: time + ms, callback }
      timers.push(timer)
      return () => void (timers = timers.filter((other) => other !== timer))
    },
    /** Runs what falls due, in its order, and lets promises settle after each. */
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
