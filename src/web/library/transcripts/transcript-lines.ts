import { secondsOfClockTime } from "./clock-time.ts"

export interface TranscriptLine {
  /** Null for a marker. */
  readonly speaker: string | null
  readonly startTimeMs: number
  readonly text: string
}

const SPOKEN = /^\[(?<speaker>.+?)\] \[(?<time>[\d:]+)\]: (?<text>.*)$/s
const MARKER = /^\[(?<time>[\d:]+)\] (?<text>.*)$/s

/** Reads a stored transcript line by line. A leading backslash keeps a line from starting an entry. */
export const parseTranscriptLines = (transcript: string): ReadonlyArray<TranscriptLine> => {
  const entries: Array<{ speaker: string | null; startTimeMs: number; text: string }> = []
  for (const line of transcript.split("\n")) {
    const { speaker = null, text = "", time } = (SPOKEN.exec(line) ?? MARKER.exec(line))?.groups ?? {}
    const last = entries.at(-1)
    if (time !== undefined) entries.push({ speaker, startTimeMs: secondsOfClockTime(time) * 1000, text })
    else if (last) last.text += `\n${line.replace(/^\\/, "")}`
  }
  return entries
}

export interface TranscriptCardEntry extends TranscriptLine {
  readonly id: string
}

export const transcriptCardEntries = (transcript: string): ReadonlyArray<TranscriptCardEntry> =>
  parseTranscriptLines(transcript).map(({ speaker, startTimeMs, text }, index) => ({
    id: `entry-${index}`,
    speaker,
    startTimeMs,
    text,
  }))
