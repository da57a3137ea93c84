import type { Agenda } from "../../library/agenda-store.ts"
import { keyPointsIn, promisesIn } from "./call-notes.ts"
import { adviceFor, type Moment, momentIn, momentsIn, replyTo } from "./moments.ts"
import { playFor } from "./playbook.ts"
import { asPlainMarkdown, firstNameOf, isQuestion, quoted, type SpokenLine } from "./spoken-lines.ts"

/** Never empty, because no text is written about a call without a transcript. */
type Lines = ReadonlyArray<SpokenLine>

const LIST = new Intl.ListFormat("en")

const bullets = (items: ReadonlyArray<string>) => items.map((item) => `- ${item}`).join("\n")
const paragraphs = (...parts: ReadonlyArray<string | false | undefined>) => parts.filter(Boolean).join("\n\n")
const headed = (heading: string, items: ReadonlyArray<string>) => items.length > 0 && `${heading}\n\n${bullets(items)}`

const nameOf = (line: SpokenLine) => asPlainMarkdown(firstNameOf(line))
const said = (line: SpokenLine) => `${nameOf(line)}: ${quoted(line.text)}`
const raised = ({ category, line, quote }: Moment) =>
  `${nameOf(line)} ${category === "question" ? "asked" : "objected"}: ${quoted(quote)}`

const openTopicsOf = (agenda: Agenda | undefined) =>
  (agenda?.topics ?? []).filter(({ covered }) => !covered).map(({ text }) => asPlainMarkdown(text))

/** Must be short, with no markup but bullets, like `nextMove`: the card above the call shows both as plain text. */
export const catchUpText = (lines: Lines, agenda: Agenda | undefined): string => {
  const withStatus = (moment: Moment) => raised(moment) + (replyTo(moment, lines) ? "" : " (not answered yet)")
  const lastPromiseOfEachSide = new Map(promisesIn(lines).map((line) => [line.isBuyer, line])).values()
  const statements = [...keyPointsIn(lines, 2), ...lastPromiseOfEachSide]
  const notes = [
    ...statements.map((line) => ({ line, text: said(line) })),
    ...momentsIn(lines)
      .slice(-2)
      .map((moment) => ({ line: moment.line, text: withStatus(moment) })),
  ]
    .toSorted((one, other) => one.line.seconds - other.line.seconds)
    .map(({ text }) => text)
  const open = openTopicsOf(agenda)
  return paragraphs(
    "The call so far:",
    bullets(notes.length > 0 ? notes : lines.slice(-3).map(said)),
    open.length > 0 && `Still on the agenda: ${open.join("; ")}.`,
  )
}

/** The call is considered to be ending if both sides have made a promise, one of them within this many last lines. */
const CLOSING_LINES = 2

/** The advice if all of the buyer's questions and objections are answered. `last` is the buyer's last line. */
const onwardMove = (last: SpokenLine, lines: Lines): string => {
  const newest = lines.at(-1)!
  if (!newest.isBuyer && isQuestion(newest.text)) {
    return `Wait for ${nameOf(last)}'s answer, and don't fill the silence.`
  }
  const promises = promisesIn(lines)
  const haveBothPromised = new Set(promises.map(({ isBuyer }) => isBuyer)).size === 2
  if (haveBothPromised && promisesIn(lines.slice(-CLOSING_LINES)).length > 0) {
    return paragraphs("Repeat the next steps, and book the next call:", bullets(promises.slice(-3).map(said)))
  }
  const answered = momentIn(last)
  return answered
    ? `Check that your answer has settled it. Ask: ${quoted(answered.play.probe)}`
    : `Build on what ${nameOf(last)} said. Ask: ${quoted(playFor(last.text).followUp)}`
}

/** Answers the buyer's latest question or objection if it is still open. Otherwise suggests how to move the call on. */
export const nextMove = (lines: Lines, agenda: Agenda | undefined): { text: string; line: SpokenLine } | null => {
  const last = lines.findLast(({ isBuyer }) => isBuyer)
  if (!last) return null
  const moment = momentsIn(lines).at(-1)
  if (moment && !replyTo(moment, lines)) {
    return { line: moment.line, text: paragraphs(adviceFor(moment), `Then ask: ${quoted(moment.play.probe)}`) }
  }
  const [topic] = openTopicsOf(agenda)
  return { line: last, text: paragraphs(onwardMove(last, lines), topic && `Next on the agenda: ${topic}.`) }
}

export const lineAnswerText = (line: SpokenLine): string => {
  const moment = momentIn(line)
  if (moment) return paragraphs(adviceFor(moment), `Ask ${nameOf(line)}: ${quoted(moment.play.probe)}`)
  const { followUp, probe } = playFor(line.text)
  if (line.isBuyer) return `Say it back in ${nameOf(line)}'s own words, then ask: ${quoted(followUp)}`
  return isQuestion(line.text)
    ? "Leave room for the whole answer, and note any figure or date in it."
    : `Check that this has landed before you move on. Ask: ${quoted(probe)}`
}

export const drillDownText = (line: SpokenLine, lines: Lines): string => {
  const play = momentIn(line)?.play ?? playFor(line.text)
  const related = lines.filter((other) => other.text !== line.text && playFor(other.text) === play)
  return paragraphs(
    `**What may be behind it.** ${play.background}`,
    headed("**Also said in this call**", related.slice(-3).map(said)),
    `**If there is pushback.** ${play.objection}`,
    `**Ask.** ${quoted(play.probe)}`,
  )
}

const actionItems = (lines: Lines) =>
  promisesIn(lines).map((line) => `**${nameOf(line)}:** ${asPlainMarkdown(line.text)}`)

/** The message above the transcript and the summary, of which a thread shows only the titles or first lines. */
export const callEndedText = (lines: Lines): string =>
  paragraphs("The call has ended. Here are its transcript and summary.", headed("Next steps:", actionItems(lines)))

export const summaryText = (lines: Lines, agenda: Agenda | undefined, minutes: number): string => {
  const speakers = LIST.format(new Set(lines.map(({ speaker }) => asPlainMarkdown(speaker))))
  const length = minutes < 1 ? "less than a minute" : minutes === 1 ? "a minute" : `${minutes} minutes`
  const moments = momentsIn(lines)
  const topics = new Set(moments.flatMap(({ play }) => (play.topic === "General" ? [] : play.topic.toLowerCase())))
  const exchangeOf = (moment: Moment) => {
    const reply = replyTo(moment, lines)
    return `${raised(moment)}\n  - ${reply ? said(reply) : "Not answered in the call."}`
  }
  const points = keyPointsIn(lines, 5)
  return paragraphs(
    "## Overview",
    `${speakers} spoke for ${length}.${topics.size > 0 ? ` Questions and objections were about ${LIST.format(topics)}.` : ""}`,
    headed("## Key points", points.map(said)),
    headed("## Questions and objections", moments.map(exchangeOf)),
    headed("## Action items", actionItems(lines)),
    headed(
      "## Agenda",
      (agenda?.topics ?? []).map(
        ({ covered, text }) => `${asPlainMarkdown(text)}: ${covered ? "covered" : "not covered"}`,
      ),
    ),
  )
}

const clockTime = (seconds: number) =>
  [seconds / 3600, (seconds / 60) % 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, "0")).join(":")

/** The transcript as stored in the library. It encloses names in brackets, so brackets within a name are replaced. */
export const transcriptText = (lines: Lines): string =>
  lines
    .map(
      ({ seconds, speaker, text }) =>
        `[${speaker.replaceAll("[", "(").replaceAll("]", ")")}] [${clockTime(seconds)}]: ${text}`,
    )
    .join("\n")
