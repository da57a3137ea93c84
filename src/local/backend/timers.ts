/** Timers for background work such as replies and automation runs. They are cancelled when the backend stops. */
export const makeTimers = () => {
  const pending = new Set<NodeJS.Timeout>()
  let isStopped = false
  return {
    /** Returns a function that cancels the timer. */
    after: (ms: number, run: () => void): (() => void) => {
      if (isStopped) return () => {}
      const timer = setTimeout(() => {
        pending.delete(timer)
        run()
      }, ms)
      pending.add(timer)
      return () => {
        clearTimeout(timer)
        pending.delete(timer)
      }
    },
    stop: (): void => {
      isStopped = true
      pending.forEach((timer) => clearTimeout(timer))
      pending.clear()
    },
  }
}
export type Timers = ReturnType<typeof makeTimers>
