export interface TranscriptEntry {
  /** Undefined for WebVTT cues. */
  readonly speaker?: string
  /** The display text. */
  readonly timestamp: string
  readonly text: string
}

/** Matches a header from the bracket after its speaker. Matching the whole header is quadratic for "[[[[…". */
const HEADER_END = /\]\s+\[(\d{2}:\d{2}:\d{2})\]:/g

/** A speaker's name may hold pairs of brackets, as in "Roth, Ada [EXT]", and may be cut off within the last one. */
const OPENING = /\[(?:[^[\]]|\[[^[\]]*(?:\]|$))+$/
/** A header that is glued to the text before it belongs to that text. */
const LATER_OPENING = new RegExp(`(?<=\\s)${OPENING.source}`)

const headersIn = (text: string) => {
  const headers: Array<{ start: number; end: number; speaker: string; timestamp: string }> = []
  let end = 0
  for (const match of text.matchAll(HEADER_END)) {
    const opening = text.slice(end, match.index).search(headers.length === 0 ? OPENING : LATER_OPENING)
    const start = end + opening
    end = match.index + match[0].length
    if (opening === -1) continue
    const speaker = text.slice(start + 1, match.index).trim()
    headers.push({ start, end, speaker, timestamp: match[1]! })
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
