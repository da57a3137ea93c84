import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import type { AgendaItem } from "#web/api/agendas/meeting-agenda.ts"
import type { Call } from "../calls/call.ts"
import type { World } from "../world.ts"
import { hasSubstance, isQuestion, isSpoken, sentencesOf, toSpokenLine } from "./reading/spoken-lines.ts"

const FILLERS = new Set(
  "about and are ask can confirm discuss does for from has have how its our out review that the their them they this was what when where which who why will with would you your".split(
    " ",
  ),
)

/** The significant words, stemmed so that "pricing" matches "price", and "depots" matches "depot". */
const keywordsOf = (text: string): ReadonlySet<string> =>
  new Set(
    (text.toLowerCase().match(/[\p{L}\d]{3,}/gu) ?? [])
      .filter((word) => !FILLERS.has(word))
      .map((word) => word.replace(/(?<=...)(ing|ed|es|s|e)$/, "")),
  )

const sharedCount = (entry: AgendaItem, text: string): number => {
  const said = keywordsOf(text)
  return [...keywordsOf(entry.text)].filter((word) => said.has(word)).length
}

/** The text must contain two of the entry's keywords, or its only one. */
const isAbout = (entry: AgendaItem, text: string): boolean =>
  sharedCount(entry, text) >= Math.max(1, Math.min(2, keywordsOf(entry.text).size))

/**
 * Updates the agenda after a line of the call. A line that mentions an open topic puts it in focus. An entry is covered
 * by a statement that mentions it, or that answers a question about it. A topic with items is covered once all of them
 * are.
 */
export const trackAgenda = (world: World, call: Call, segment: TranscriptSegmentMessage): void => {
  const { agendas } = world
  const agenda = agendas.ofThread(call.threadId)
  if (agenda?.sourceSessionId !== call.id || agenda.phase === "final") return
  const line = toSpokenLine(world, call, segment)

  const focus = agenda.topics.findLast(
    (topic) => !topic.covered && [topic, ...topic.items].some((entry) => isAbout(entry, line.text)),
  )
  if (focus) agendas.setFocus(agenda, focus.id)

  const statements = sentencesOf(line.text).filter(hasSubstance)
  if (statements.length === 0 || isQuestion(line.text)) return
  const before = call.transcript.slice(0, call.transcript.lastIndexOf(segment)).findLast(isSpoken)
  const asked = before && before.participantId !== segment.participantId && isQuestion(before.text) ? before.text : ""

  for (const entry of agenda.topics.flatMap((topic) => (topic.items.length > 0 ? topic.items : [topic]))) {
    // Questions to ask are covered by the buyer's answers, and things to tell by the seller's statements.
    const isTheirs = entry.kind === "decide" || line.isBuyer === (entry.kind === "ask")
    if (isTheirs && isAbout(entry, `${asked} ${line.text}`)) agendas.markCovered(agenda, entry.id, statements.join(" "))
  }
  for (const { id, items } of agenda.topics) {
    if (items.length > 0 && items.every(({ covered }) => covered)) agendas.markCovered(agenda, id)
  }
}
