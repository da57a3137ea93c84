interface Options {
  /** Must not reject. */
  readonly tick: () => Promise<void>
  /** Milliseconds from the end of one tick to the next. */
  readonly interval: number
}

export const makePeriodicTicker = ({ tick, interval }: Options) => {
  let isStopped = true
  let timer: ReturnType<typeof setTimeout> | undefined

  const run = async (): Promise<void> => {
    await tick()
    if (!isStopped) timer = setTimeout(run, interval)
  }

  return {
    start: (): Promise<void> => {
      isStopped = false
      return run()
    },
    stop: (): void => {
      isStopped = true
      clearTimeout(timer)
    },
  }
}
