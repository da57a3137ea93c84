import { Schema } from "effect"
import { clipped } from "#contract/common/text.ts"

const HIDDEN_MARKS = /[\u200B-\u200D\u2060\uFEFF\u202A-\u202E\u2066-\u2069]/gu
const CONTROL_RUNS = /[\p{Cc}\u2028\u2029]+/gu
const LINE_BREAKS = /\r\n|[\r\n\v\f\u0085\u2028\u2029]/g

// `search` ignores the `lastIndex` that a global pattern keeps between matches.
const holds = (text: string, pattern: RegExp): boolean => text.search(pattern) !== -1

/** Removes characters that could hide part of a text or change its direction. */
export const sanitizeDisplayText = (text: string): string =>
  text.trim().normalize("NFKC").replace(HIDDEN_MARKS, "").replace(CONTROL_RUNS, " ")

/** Line breaks count as control characters. */
export const hasHiddenOrControlCharacters = (text: string): boolean => {
  const normalized = text.normalize("NFKC")
  return holds(normalized, HIDDEN_MARKS) || holds(normalized, CONTROL_RUNS)
}

export const hasLineBreak = (text: string): boolean => holds(text, LINE_BREAKS)

export const lineBreaksToSpaces = (text: string): string => text.replace(LINE_BREAKS, " ")

export const toSingleLine = (text: string): string => lineBreaksToSpaces(text).replace(/\s+/g, " ")

export const truncateWithEllipsis = (text: string, limit: number): string =>
  text.length > limit ? `${clipped(text, limit)}…` : text

/** Validates every name that users give to something that others see. */
export const isDisplayableName = Schema.makeFilter<string>(
  (name) =>
    !hasHiddenOrControlCharacters(name) || "must not contain control, zero-width, bidi, or line-break characters",
)
