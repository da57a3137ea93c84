import { randomUUID } from "node:crypto"

/** A UUID that sorts by its creation time. */
export const uuidV7 = (now: number = Date.now()): string => {
  const time = Math.floor(now).toString(16).padStart(12, "0")
  // A version 4 UUID has the same variant bits, and randomness everywhere else.
  return `${time.slice(0, 8)}-${time.slice(8)}-7${randomUUID().slice(15)}`
}
