import type { Read } from "#web/api/hooks/read.ts"

/** Ignores the data of a read whose refresh failed: the connection may have ended since. */
export const resultToConnection = <A, const B>(read: Read<A>, map: (value: A) => B): B | "loading" | "unavailable" => {
  if (read.error === null && read.data !== undefined) return map(read.data)
  return read.isLoading || read.isRefreshing ? "loading" : "unavailable"
}
