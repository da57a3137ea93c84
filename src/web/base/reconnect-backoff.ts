interface Options {
  readonly minMs: number
  readonly maxMs: number
  readonly random: () => number
}

/** The waits between a stream's tries, under a bound that doubles with each. */
export const makeReconnectBackoff = ({ minMs, maxMs, random }: Options) => {
  let boundMs = minMs
  return {
    /** Anywhere up to the bound, so that the windows which one restart cut off don't all come back together. */
    nextWaitMs: (): number => {
      const waitMs = random() * boundMs
      boundMs = Math.min(boundMs * 2, maxMs)
      return waitMs
    },
    reset: (): void => {
      boundMs = minMs
    },
  }
}
