export interface Touched {
  /** Increases with every `touch`, so the entry with the lowest value is the least recently touched. */
  readonly touchedSeq: number
}

/** Undefined for an empty map. */
const leastRecentlyTouchedKeyOf = <K>(entries: ReadonlyMap<K, Touched>): K | undefined => {
  let oldestKey: K | undefined
  let oldestSeq = Infinity
  for (const [key, { touchedSeq }] of entries) {
    if (touchedSeq < oldestSeq) [oldestKey, oldestSeq] = [key, touchedSeq]
  }
  return oldestKey
}

/** Holds state for each utterance. It is bounded, because an utterance's final event may never come. */
export const makeTouchedMap = <K, V extends object>(limit: number) => {
  const entries = new Map<K, V & Touched>()
  let sequence = 0
  return {
    entries: entries as ReadonlyMap<K, V & Touched>,
    touch: (key: K, value: V): void => {
      entries.set(key, { ...value, touchedSeq: ++sequence })
      const oldest = entries.size > limit ? leastRecentlyTouchedKeyOf(entries) : undefined
      if (oldest !== undefined) entries.delete(oldest)
    },
    remove: (key: K): void => void entries.delete(key),
    clear: (): void => entries.clear(),
  }
}
