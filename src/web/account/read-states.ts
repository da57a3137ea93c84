import type { Read } from "#web/api/hooks/read.ts"

/** A connection's state comes only from a read that succeeded: an older answer might claim a link that is gone. */
export const resultToConnection = <A, const B>(read: Read<A>, map: (value: A) => B): B | "loading" | "unavailable" => {
  if (read.error === null && read.data !== undefined) return map(read.data)
  return read.isLoading || read.isRefreshing ? "loading" : "unavailable"
}
