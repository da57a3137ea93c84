import type { Agenda } from "../../library/agenda-store.ts"
import { keyPointsIn, promisesIn } from "./call-notes.ts"
import { adviceFor, type Moment, momentIn, momentsIn, replyTo } from "./moments.ts"
import { playFor } from "./playbook.ts"
import { asPlainMarkdown, firstNameOf, quoted, type SpokenLine } from "./spoken-lines.ts"

/** Never empty: a call without words has no texts. */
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

/** Short, and with no markup but bullets, as is `nextMove`: the card above the call shows both as plain text. */
export const catchUpText = (lines: Lines, agenda: Agenda | undefined): string => {
  const withStatus = (moment: Moment) => raised(moment) + (replyTo(moment, lines) ? "" : " (not answered yet)")
  const notes = [
    ...keyPointsIn(lines, 2).map(said),
    ...momentsIn(lines).slice(-2).map(withStatus),
    ...promisesIn(lines).slice(-1).map(said),
  ]
  const open = openTopicsOf(agenda)
  return paragraphs(
    "The call so far:",
    bullets(notes.length > 0 ? notes : lines.slice(-3).map(said)),
    open.length > 0 && `Still on the agenda: ${open.join("; ")}.`,
  )
}

/** Answers the newest thing that the buyer raised and nobody has answered; else moves the call on. */
export const nextMove = (lines: Lines, agenda: Agenda | undefined): { text: string; line: SpokenLine } | null => {
  const last = lines.findLast(({ isBuyer }) => isBuyer)
  if (!last) return null
  const moment = momentsIn(lines).at(-1)
  if (moment && !replyTo(moment, lines)) {
    return { line: moment.line, text: paragraphs(adviceFor(moment), `Then ask: ${quoted(moment.play.probe)}`) }
  }
  const [topic] = openTopicsOf(agenda)
  const probe = `Build on what ${nameOf(last)} said. Ask: ${quoted(playFor(last.text).probe)}`
  return { line: last, text: paragraphs(probe, topic && `Next on the agenda: ${topic}.`) }
}

export const lineAnswerText = (line: SpokenLine): string => {
  const moment = momentIn(line)
  const { background, probe } = moment?.play ?? playFor(line.text)
  if (!line.isBuyer) return `Check that this has landed before you move on. Ask: ${quoted(probe)}`
  return paragraphs(moment ? adviceFor(moment) : background, `Ask ${nameOf(line)}: ${quoted(probe)}`)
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
    headed(
      "## Action items",
      promisesIn(lines).map((line) => `**${nameOf(line)}:** ${asPlainMarkdown(line.text)}`),
    ),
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

/** The form in which the library keeps a transcript. A bracket in a name would end the name there. */
export const transcriptText = (lines: Lines): string =>
  lines
    .map(
      ({ seconds, speaker, text }) =>
        `[${speaker.replaceAll("[", "(").replaceAll("]", ")")}] [${clockTime(seconds)}]: ${text}`,
    )
    .join("\n")
