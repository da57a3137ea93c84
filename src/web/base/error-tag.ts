import { Predicate } from "effect"

/** Turns whatever a request was rejected with into something that can be compared with the known error tags. */
export const errorTagOf = (value: unknown): string | null =>
  Predicate.hasProperty(value, "_tag") && typeof value._tag === "string" ? value._tag : null
