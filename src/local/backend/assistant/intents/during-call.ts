import { promisesIn } from "../../companion/reading/call-notes.ts"
import { catchUpText, drillDownText, nextMove } from "../../companion/reading/call-texts.ts"
import { adviceFor, momentsIn, replyTo } from "../../companion/reading/moments.ts"
import { playFor } from "../../companion/reading/playbook.ts"
import { asPlainMarkdown, firstNameOf, quoted, type SpokenLine } from "../../companion/reading/spoken-lines.ts"
import { callInProgress, type HeardCall } from "../knowledge/read-calls.ts"
import type { Reply, Turn } from "../turns/turn.ts"
import { bullets, counted, numbered, paragraphs, said, section, table } from "../wording.ts"
import { customer } from "./deals.ts"
import type { Intent } from "./intent.ts"
import { chips } from "./offers.ts"
import { writeDocument } from "./write-document.ts"

const NOTHING_HEARD = "I haven't heard anything of a call yet. Ask me again once people have started talking."

const aboutCall = (
  cue: RegExp,
  answer: (turn: Turn, call: HeardCall) => Reply | string,
  inGeneral: (turn: Turn) => string | null = () => null,
): Intent => ({
  cue,
  answer: (turn) => {
    const call = callInProgress(turn)
    const reply =
      (call?.isLive ? null : inGeneral(turn)) ?? (call ? answer(turn, call) : (customer.answer(turn) ?? NOTHING_HEARD))
    return typeof reply === "string" ? { text: reply } : reply
  },
})

const agendaOf = ({ world }: Turn, { threadId }: HeardCall) => world.agendas.ofThread(threadId)
const lengthOf = (lines: ReadonlyArray<SpokenLine>) => lines.reduce((sum, { text }) => sum + text.length, 0)

const catchUp = aboutCall(/\bcatch me up\b.{0,12}\bcall\b|\bwhat did I miss\b/i, (turn, call) =>
  catchUpText(call.lines, agendaOf(turn, call)),
)

/** Without a running call, the same words ask about the day. */
export const bareCatchUp: Intent = {
  cue: /^catch me up\W*$/i,
  answer: (turn) => {
    const call = callInProgress(turn)
    return call ? { text: catchUpText(call.lines, agendaOf(turn, call)) } : null
  },
}

const lineWith = (text: string): SpokenLine => ({ speaker: "", isBuyer: true, text, seconds: 0 })

/** For a question that names the objection: "How do I answer when they say we're too expensive?" */
const generalAdvice = ({ text }: Turn): string | null => {
  // In these questions "when" doesn't ask about timing.
  const line = lineWith(text.replace("when", ""))
  return playFor(line.text).topic === "General" ? null : drillDownText(line, [])
}

const whatToSay = aboutCall(
  /\bwhat (to|should I|do I) say\b/i,
  (_turn, { lines }) => {
    const open = momentsIn(lines).findLast((moment) => !replyTo(moment, lines))
    if (open) return quoted(`That's a fair point, and I want to get it right. ${open.play.probe}`)
    return quoted(`That's helpful, thank you. ${playFor(lines.at(-1)!.text).probe}`)
  },
  generalAdvice,
)

const helpRespond = aboutCall(
  /\b(help me|(how|what) (do|should) I) (answer|reply|respond)\b/i,
  (turn, call) => nextMove(call.lines, agendaOf(turn, call))?.text ?? NOTHING_HEARD,
  generalAdvice,
)

const whatToAsk = aboutCall(/\bwhat (to|should I) ask next\b|\bfollow-up questions\b/i, (_turn, { lines }) => {
  const latestFirst = lines.filter(({ isBuyer }) => isBuyer).toReversed()
  const probes = new Set([...latestFirst.map(({ text }) => playFor(text).probe), playFor("").probe])
  return paragraphs("Going by what they have said, ask:", numbered([...probes].slice(0, 3).map(quoted)))
})

const readTheRoom = aboutCall(
  /\bhow is (this|the) call going\b|\bread the room\b|\bsentiment\b/i,
  (turn, { lines }) => {
    const theirs = lines.filter(({ isBuyer }) => isBuyer)
    const share = Math.round((100 * lengthOf(theirs)) / lengthOf(lines))
    const moments = momentsIn(lines)
    const open = moments.filter((moment) => !replyTo(moment, lines))
    const verdict =
      share < 35
        ? "You are doing most of the talking."
        : open.length > 0
          ? "They are engaged, and waiting for an answer."
          : "It is going well."
    return paragraphs(
      `**${verdict}**`,
      bullets([
        `They have done ${share}% of the talking.`,
        `They raised ${counted(moments.filter(({ category }) => category === "question").length, "question")} and ${counted(moments.filter(({ category }) => category === "objection").length, "concern")}.`,
        promisesIn(theirs).length > 0
          ? "They have committed to a step of their own."
          : "They haven't committed to anything yet.",
      ]),
      section(
        turn,
        "Still to address",
        open.map(({ quote }) => quoted(quote)),
      ),
    )
  },
)

const objection = aboutCall(
  /\b(handle|answer|respond to)\b.{0,20}\b(objection|concern)\b/i,
  (_turn, { lines }) => {
    const moment = momentsIn(lines).findLast(({ category }) => category === "objection")
    if (!moment) return "I haven't heard an objection in this call so far."
    return paragraphs(
      `> ${said({ ...moment.line, text: moment.quote })}`,
      adviceFor(moment),
      `Then ask: ${quoted(moment.play.probe)}`,
    )
  },
  generalAdvice,
)

const competitor = aboutCall(/\bcompetitor came up\b|\bposition against\b/i, (_turn, { lines }) => {
  const play = playFor("competitor")
  const mention = lines.findLast(({ isBuyer, text }) => isBuyer && play.cue.test(text))
  return paragraphs(
    mention ? `> ${said(mention)}` : "I didn't hear a competitor named, so this is general advice.",
    `${play.objection} ${play.background}`,
    `Ask: ${quoted(play.probe)}`,
  )
})

export const actionPlan = aboutCall(/\baction plan\b/i, (turn, { lines, title }) => {
  const steps = promisesIn(lines).map((line) => [asPlainMarkdown(firstNameOf(line)), asPlainMarkdown(line.text)])
  if (steps.length === 0)
    return `Nobody has committed to a step yet. To get the first, ask: ${quoted(playFor("").probe)}`
  const plan = table(["Who", "Commitment"], steps)
  return {
    text: paragraphs(
      "This is what both sides have committed to. Read it back to them, and put a date on each step.",
      plan,
    ),
    save: writeDocument(turn, `${title}: mutual action plan`, plan),
    actions: [chips("Draft a follow-up email")],
  }
})

/** Also answers when the call is no longer known, because the quote of a live suggestion is sufficient. */
const tellMeMore: Intent = {
  cue: /^Tell me more about: "/,
  answer: (turn) => {
    const quote = turn.text.slice(turn.text.indexOf('"') + 1).replace(/"$/, "")
    const lines = callInProgress(turn)?.lines ?? []
    const line = lines.findLast(({ text }) => text.includes(quote)) ?? lineWith(quote)
    return { text: drillDownText(line, lines) }
  },
}

export const DURING_CALL: ReadonlyArray<Intent> = [
  tellMeMore,
  catchUp,
  bareCatchUp,
  whatToSay,
  helpRespond,
  whatToAsk,
  readTheRoom,
  objection,
  competitor,
  actionPlan,
]
