/*
 * Turns the arguments of a call into readable JSON of bounded length, with hidden characters
 * written out.
 */
import type { Schema } from "effect"
import { revealHiddenCharacters } from "./reveal-hidden-characters.ts"

const VALUE_LIMIT = 500
const PREVIEW_LIMIT = 2000

const ENDS_IN_HALF_A_PAIR = /[\uD800-\uDBFF]$/

export const truncateWithMarker = (text: string, limit: number): string =>
  text.length <= limit ? text : `${text.slice(0, limit).replace(ENDS_IN_HALF_A_PAIR, "")}… (truncated)`

/**
 * The hidden characters are replaced after JSON.stringify, which would otherwise double the
 * backslash of each escape. Limits therefore apply to the escaped text, where one hidden character
 * can take six places or more.
 */
const toJson = (value: Schema.Json, indent?: number) => revealHiddenCharacters(JSON.stringify(value, null, indent))

/** One line for each argument, each cut by itself, so that a long one doesn't hide those after it. */
export const formatRequestArguments = (value: Schema.Json): string => {
  // Null, lists and plain values have no argument names to split by, so they are cut only as a
  // whole.
  if (typeof value !== "object" || value === null || Array.isArray(value))
    return truncateWithMarker(toJson(value, 2), PREVIEW_LIMIT)
  const lines = Object.entries(value).map(
    ([key, argument]) => `  ${toJson(key)}: ${truncateWithMarker(toJson(argument), VALUE_LIMIT)}`,
  )
  return lines.length === 0 ? "{}" : truncateWithMarker(`{\n${lines.join(",\n")}\n}`, PREVIEW_LIMIT)
}
