import type { RecallTranscriptWord } from "../recall-events.ts"

type Words = ReadonlyArray<RecallTranscriptWord>

/** Requires a time zone, because `Date.parse` reads a time without one as local time. */
const ZONED_INSTANT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?(?:Z|[+-]\d{2}:?\d{2})$/

const providerInstantMs = (absolute: unknown): number | undefined =>
  typeof absolute === "string" && ZONED_INSTANT.test(absolute) ? Date.parse(absolute) : undefined

const extremeOf = (
  words: Words,
  valueOf: (word: RecallTranscriptWord) => number | undefined,
  choose: (one: number, other: number) => number,
): number | null => {
  let extreme: number | null = null
  for (const word of words) {
    const value = valueOf(word)
    if (value !== undefined && Number.isFinite(value)) extreme = choose(extreme ?? value, value)
  }
  return extreme
}

/** When the words were spoken, in seconds since the recording began. */
export const spokenSpanOfWords = (words: Words): { readonly start: number | null; readonly end: number | null } => {
  const start = extremeOf(words, (word) => word.start_timestamp?.relative, Math.min)
  const end = extremeOf(words, (word) => word.end_timestamp?.relative, Math.max)
  return { start, end: start !== null && end !== null ? Math.max(start, end) : end }
}

/** When the last word ended by the transcriber's own clock, in epoch milliseconds. */
export const absoluteEndOfWords = (words: Words): number | null =>
  extremeOf(words, (word) => providerInstantMs(word.end_timestamp?.absolute), Math.max)
