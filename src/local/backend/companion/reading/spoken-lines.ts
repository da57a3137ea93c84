import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import type { Call } from "../../calls/call.ts"
import type { World } from "../../world.ts"

/** A finished line of a call's transcript. */
export interface SpokenLine {
  readonly speaker: string
  /** True for every speaker who isn't known to be the owner or a colleague. */
  readonly isBuyer: boolean
  readonly text: string
  /** Time since the start of the call. */
  readonly seconds: number
}

/** The name that desktop recordings use for the user of the computer. */
const HOST = "host"

export const isSpoken = ({ text, type }: TranscriptSegmentMessage): boolean => type === "complete" && text.trim() !== ""

export const toSpokenLine = (world: World, call: Call, segment: TranscriptSegmentMessage): SpokenLine => {
  const owner = world.people.byId.get(call.ownerId)?.name
  const name = segment.participantName?.trim() || "Speaker"
  const speaker = name.toLowerCase() === HOST ? (owner ?? name) : name
  const isColleague = [...call.attendees.values()].some(
    ({ participant }) => participant.name === speaker && participant.role === "seller",
  )
  return {
    speaker,
    isBuyer: speaker !== owner && !isColleague,
    text: segment.text.replace(/\s+/g, " ").trim(),
    seconds: Math.max(0, segment.spokenStartRelative ?? (Date.parse(segment.timestamp) - call.startedAt) / 1000),
  }
}

export const spokenLines = (world: World, call: Call): ReadonlyArray<SpokenLine> =>
  call.transcript.filter(isSpoken).map((segment) => toSpokenLine(world, call, segment))

export const sentencesOf = (text: string): ReadonlyArray<string> => text.split(/(?<=[.!?])\s+/)

export const isQuestion = (sentence: string): boolean => sentence.endsWith("?")

/** Shorter sentences are mostly courtesies: "Good.", "Right?", "That would help." */
export const hasSubstance = (sentence: string): boolean => sentence.split(" ").length >= 4

export const firstNameOf = ({ speaker }: Pick<SpokenLine, "speaker">): string => speaker.split(" ")[0]!

const MARKUP = /[\\`*[\]<~]|^[#>]|(?<![\p{L}\d])_|_(?![\p{L}\d])/gu

/**
 * Escapes spoken or typed text for use in Markdown. Escapes no more than necessary, because the card above the call
 * shows the backslashes.
 */
export const asPlainMarkdown = (text: string): string => text.replace(MARKUP, "\\$&")

/** The text as `asPlainMarkdown` was given it, for places that don't show Markdown. */
export const withoutEscapes = (markdown: string): string => markdown.replace(/\\([\\`*[\]<~#>_])/g, "$1")

export const quoted = (text: string): string => `“${asPlainMarkdown(text)}”`
