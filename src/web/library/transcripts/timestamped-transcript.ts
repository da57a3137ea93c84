export interface TranscriptEntry {
  /** Undefined for WebVTT cues. */
  readonly speaker?: string
  /** The display text. */
  readonly timestamp: string
  readonly text: string
}

/** Matches a header from the bracket after its speaker. Matching the whole header is quadratic for "[[[[…". */
const HEADER_END = /\]\s+\[(\d{2}:\d{2}:\d{2})\]:/g

const headersIn = (text: string) => {
  const headers: Array<{ start: number; end: number; speaker: string; timestamp: string }> = []
  for (const match of text.matchAll(HEADER_END)) {
    const afterLastBracket = text.lastIndexOf("]", match.index - 1) + 1
    // A header that is glued to the text before it belongs to that text.
    const opening = text.slice(afterLastBracket, match.index).search(headers.length === 0 ? /\[[^]/ : /(?<=\s)\[[^]/)
    if (opening === -1) continue
    const start = afterLastBracket + opening
    const speaker = text.slice(start + 1, match.index).trim()
    headers.push({ start, end: match.index + match[0].length, speaker, timestamp: match[1]! })
  }
  return headers
}

/** Reads entries like `[Ada] [00:01:02]: Hello`, which may begin in the middle of a line. */
export const parseTimestampedTranscript = (text: string): ReadonlyArray<TranscriptEntry> =>
  headersIn(text)
    .map(({ end, speaker, timestamp }, index, headers) => ({
      speaker,
      timestamp,
      text: text.slice(end, headers[index + 1]?.start).trim(),
    }))
    .filter((entry) => entry.text !== "")
