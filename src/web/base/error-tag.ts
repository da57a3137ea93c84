import { Predicate } from "effect"

/** The `_tag` of the value with which a request was rejected, to compare with the known error tags. */
export const errorTagOf = (value: unknown): string | null =>
  Predicate.hasProperty(value, "_tag") && typeof value._tag === "string" ? value._tag : null
