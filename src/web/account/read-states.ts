import type { Read } from "#web/api/hooks/read.ts"

/** A failed refresh tells nothing about the connection, so the last answer holds. */
export const resultToConnection = <A, const B>(read: Read<A>, map: (value: A) => B): B | "loading" | "unavailable" => {
  if (read.data !== undefined) return map(read.data)
  return read.isLoading ? "loading" : "unavailable"
}
