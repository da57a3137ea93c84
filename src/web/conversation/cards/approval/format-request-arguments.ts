import type { Schema } from "effect"

const VALUE_LIMIT = 500
const PREVIEW_LIMIT = 2000

const ENDS_IN_HALF_A_PAIR = /[\uD800-\uDBFF]$/

export const truncateWithMarker = (text: string, limit: number): string =>
  text.length <= limit ? text : `${text.slice(0, limit).replace(ENDS_IN_HALF_A_PAIR, "")}… (truncated)`

/** One line for each argument, each cut by itself, so that a long one doesn't hide those after it. */
export const formatRequestArguments = (value: Schema.Json): string => {
  if (typeof value !== "object" || value === null || Array.isArray(value))
    return truncateWithMarker(JSON.stringify(value, null, 2), PREVIEW_LIMIT)
  const lines = Object.entries(value).map(
    ([key, argument]) => `  ${JSON.stringify(key)}: ${truncateWithMarker(JSON.stringify(argument), VALUE_LIMIT)}`,
  )
  return lines.length === 0 ? "{}" : truncateWithMarker(`{\n${lines.join(",\n")}\n}`, PREVIEW_LIMIT)
}
