/** Sets the entry as the newest one, and deletes the oldest ones beyond the limit. */
export const putBounded = <K, V>(map: Map<K, V>, key: K, value: V, limit: number): V => {
  map.delete(key)
  map.set(key, value)
  for (const oldest of map.keys()) {
    if (map.size <= limit) break
    map.delete(oldest)
  }
  return value
}

/** Deletes an entry and returns its value. */
export const takeEntry = <K, V>(map: Map<K, V>, key: K): V | undefined => {
  const value = map.get(key)
  map.delete(key)
  return value
}
