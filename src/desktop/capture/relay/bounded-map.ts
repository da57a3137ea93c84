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
