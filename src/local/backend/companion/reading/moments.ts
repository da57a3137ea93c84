/*
 * Finds the buyer's questions and objections in a transcript, picks the matching advice and tells
 * whether the seller has replied. A line yields at most one moment, and an objection takes
 * precedence over questions in the same line.
 */
import type { DetectionCategory } from "#web/api/actions/action-records.ts"
import { type Play, playFor } from "./playbook.ts"
import { hasSubstance, isQuestion, sentencesOf, type SpokenLine } from "./spoken-lines.ts"

/** A buyer's question or objection. */
export interface Moment {
  readonly line: SpokenLine
  readonly category: DetectionCategory
  readonly quote: string
  readonly play: Play
}

const OBJECTION =
  /\b(worr(y|ied|ies)|concern(s|ed)?|too (high|expensive|much|slow|long|soon|risky|complicated)|not (sure|convinced|ready)|(can't|cannot) (afford|justify)|(won't|doesn't) work|no budget|already (use|have))\b/i
/**
 * Cancels an objection: "We're not worried" contains "worried" but is no complaint. One word may
 * stand between, as in "not too worried".
 */
const REASSURANCE = /\b(no|not|don't|never) (\w+ )?(worr|concern|too )/i
const SMALL_TALK = /\b(how are you|hear me|see (me|my screen)|your weekend)\b/i

const isObjection = (sentence: string) => {
  // Transcripts may contain curly apostrophes, but the patterns have straight ones.
  const plain = sentence.replaceAll("’", "'")
  return OBJECTION.test(plain) && !REASSURANCE.test(plain)
}
const isRealQuestion = (sentence: string) =>
  isQuestion(sentence) && hasSubstance(sentence) && !SMALL_TALK.test(sentence)

export const momentIn = (line: SpokenLine): Moment | null => {
  if (!line.isBuyer) return null
  const sentences = sentencesOf(line.text)
  const objectionAt = sentences.findIndex(isObjection)
  // Includes the sentences after an objection, which usually give the reason.
  const quote = (objectionAt === -1 ? sentences.filter(isRealQuestion) : sentences.slice(objectionAt)).join(" ")
  if (quote === "") return null
  // The play is chosen by the quote alone, so a cue elsewhere in the line has no effect.
  return { line, category: objectionAt === -1 ? "question" : "objection", quote, play: playFor(quote) }
}

export const momentsIn = (lines: ReadonlyArray<SpokenLine>): ReadonlyArray<Moment> =>
  lines.flatMap((line) => momentIn(line) ?? [])

export const adviceFor = ({ category, play }: Moment): string => play[category]

/** The seller's next line, unless the buyer has raised another question or objection before it. */
export const replyTo = ({ line }: Moment, lines: ReadonlyArray<SpokenLine>): SpokenLine | undefined => {
  // Finds the line by identity, so the moment must come from these same `lines`. Ordinary remarks
  // by the buyer are skipped.
  const next = lines.slice(lines.indexOf(line) + 1).find((later) => !later.isBuyer || momentIn(later))
  return next?.isBuyer ? undefined : next
}
