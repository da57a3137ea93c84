import type { TranscriptEntry } from "./timestamped-transcript.ts"

const NO_CUE = /^(?:\uFEFF?WEBVTT(?:\s|$)|STYLE$|REGION$|NOTE)/
const TIME = String.raw`(?:\d{1,2}:)?\d{2}:\d{2}\.\d{3}`
const TIMING = new RegExp(String.raw`^(${TIME})\s+-->\s+(${TIME}\S*)`)

/** Also matches an unclosed "<", which is kept. Without that, each one would scan the rest of the text again. */
const withoutTags = (text: string): string => text.replace(/<[^>]*>?/g, (tag) => (tag.endsWith(">") ? "" : tag))

const cueOf = (block: string): TranscriptEntry | null => {
  const lines = block
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line !== "")
  const timingAt = lines.findIndex((line) => TIMING.test(line))
  if (timingAt === -1 || NO_CUE.test(lines[0]!)) return null
  const [, start, end] = TIMING.exec(lines[timingAt]!)!
  const text = withoutTags(lines.slice(timingAt + 1).join(" ")).trim()
  return text === "" ? null : { timestamp: `${start} --> ${end}`, text }
}

export const parseWebVtt = (text: string): ReadonlyArray<TranscriptEntry> =>
  text
    .replace(/\r\n?/g, "\n")
    .split(/\n{2,}/)
    .flatMap((block) => cueOf(block) ?? [])
