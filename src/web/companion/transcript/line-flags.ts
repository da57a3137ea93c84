import type { DetectionCategory } from "#web/api/actions/action-records.ts"
import type { TranscriptStreamEntry } from "#web/api/calls/call-streams.ts"
import { memoizeByIdentity } from "./memoize-by-identity.ts"
import { transcriptAskTarget, transcriptLineKey } from "./transcript-line.ts"

/** Anything shorter, such as "why not", is part of too many lines. */
export const QUOTE_MATCH_MIN_LENGTH = 10

export interface LineFlag {
  readonly category: DetectionCategory
}

/** By line key. */
export type LineFlags = ReadonlyMap<string, LineFlag>

export const haveSameFlags = (one: LineFlags, other: LineFlags): boolean =>
  one === other ||
  (one.size === other.size && [...one].every(([key, { category }]) => other.get(key)?.category === category))

interface Detection extends LineFlag {
  readonly quote: string
  readonly speaker: string
  readonly speakerAliases?: ReadonlyArray<string> | undefined
}

export const normalizeMatchText = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[\s._]+/g, " ")
    .trim()

const shorterFirst = <A extends { readonly length: number }>(one: A, other: A): readonly [A, A] =>
  one.length <= other.length ? [one, other] : [other, one]

/** Of normalised names. */
const speakerNamesMatch = (one: string, other: string): boolean => {
  if (one === other) return true
  const [fewer, more] = shorterFirst(one.split(" "), other.split(" "))
  return fewer.every((word) => more.includes(word))
}

/** Of normalised texts. */
const quoteMatchesLine = (quote: string, text: string): boolean => {
  const [shorter, longer] = shorterFirst(quote, text)
  return shorter.length >= QUOTE_MATCH_MIN_LENGTH ? longer.includes(shorter) : shorter !== "" && shorter === longer
}

type Entries = ReadonlyArray<TranscriptStreamEntry>

// The flags are made again for every finished line. These two keep that from reading the whole call each time.
const normalizedLineOf = memoizeByIdentity(({ participantId, participantName, text }: TranscriptStreamEntry) => ({
  speaker: normalizeMatchText(participantName ?? participantId),
  text: normalizeMatchText(text),
}))
const lastSearches = new WeakMap<Detection, { readonly entries: Entries; readonly index: number }>()

const sharedStartLength = (one: Entries, other: Entries): number => {
  const firstChange = one.findIndex((entry, index) => entry !== other[index])
  return firstChange === -1 ? one.length : firstChange
}

/** The index of the newest finished line that the detection quotes, or -1. */
const quotedIndex = (detection: Detection, entries: Entries, unchangedSince: (before: Entries) => number): number => {
  const quote = normalizeMatchText(detection.quote)
  const names = [detection.speaker, ...(detection.speakerAliases ?? [])].map(normalizeMatchText)
  const last = lastSearches.get(detection)
  const unchanged = last ? unchangedSince(last.entries) : 0

  for (let index = entries.length - 1; index >= 0; index--) {
    if (last && index < unchanged && last.index < unchanged) return last.index
    if (entries[index]!.type !== "complete") continue
    const { speaker, text } = normalizedLineOf(entries[index]!)
    if (quoteMatchesLine(quote, text) && names.some((name) => speakerNamesMatch(speaker, name))) return index
  }
  return -1
}

/** Flags the newest finished line that each detection quotes. The first detection to claim a line keeps it. */
export const matchDetectionsToLines = (detections: ReadonlyArray<Detection>, entries: Entries): LineFlags => {
  const flags = new Map<string, LineFlag>()
  const unchangedSince = memoizeByIdentity((before: Entries) => sharedStartLength(before, entries))
  for (const detection of detections) {
    const index = quotedIndex(detection, entries, unchangedSince)
    lastSearches.set(detection, { entries, index })
    const key = index === -1 ? null : transcriptLineKey(transcriptAskTarget(entries[index]!))
    if (key !== null && !flags.has(key)) flags.set(key, { category: detection.category })
  }
  return flags
}
