/** Computes once for each object, and forgets with it. An unchanged row of a transcript stays the same object. */
export const memoizeByIdentity = <Key extends object, Value>(compute: (key: Key) => Value) => {
  const values = new WeakMap<Key, Value>()
  return (key: Key): Value => {
    let value = values.get(key)
    if (value === undefined) values.set(key, (value = compute(key)))
    return value
  }
}
