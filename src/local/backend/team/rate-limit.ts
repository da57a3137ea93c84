/** A sliding-window rate limit per key. The returned function records an attempt, or returns false at the limit. */
export const makeRateLimit = (now: () => number, limit: number, windowMs: number) => {
  const attempts = new Map<string, ReadonlyArray<number>>()
  return (key: string): boolean => {
    const recent = (attempts.get(key) ?? []).filter((at) => at > now() - windowMs)
    if (recent.length >= limit) return false
    attempts.set(key, [...recent, now()])
    return true
  }
}
