/** A sliding window for each key. The function counts an attempt, unless it is one too many: then it answers false. */
export const makeRateLimit = (now: () => number, limit: number, windowMs: number) => {
  const attempts = new Map<string, ReadonlyArray<number>>()
  return (key: string): boolean => {
    const recent = (attempts.get(key) ?? []).filter((at) => at > now() - windowMs)
    if (recent.length >= limit) return false
    attempts.set(key, [...recent, now()])
    return true
  }
}
