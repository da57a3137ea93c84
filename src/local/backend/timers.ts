/** The timers of what the backend does by itself, such as a reply or a run. They end with the backend. */
export const makeTimers = () => {
  const pending = new Set<NodeJS.Timeout>()
  let isStopped = false
  return {
    /** Returns the function that cancels it. */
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
