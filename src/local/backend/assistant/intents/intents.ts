import { skillInvokedBy } from "../../skills/invocable-skills.ts"
import { automationAtWork } from "../knowledge/automation-run.ts"
import type { Reply, Turn } from "../turns/turn.ts"
import { firstName } from "../wording.ts"
import { debrief, followUp, ownCall, saveDraft } from "./after-call.ts"
import { automations, runAutomation } from "./automations.ts"
import { addToDriveNotes, connect, sendToSlack } from "./connectors.ts"
import { customer, dealsOverview, dealStatus, logNote } from "./deals.ts"
import { documents, searchDocuments } from "./documents.ts"
import { DURING_CALL } from "./during-call.ts"
import type { Intent } from "./intent.ts"
import { agenda, changeCalendar, joinCall, prepare, research } from "./meetings.ts"
import { createSkill, draftSkill, showSkill, withSkillNote } from "./skills.ts"
import { greeting, fallbackReply, thanks } from "./small-talk.ts"
import { today } from "./today.ts"
import { WORKSPACE } from "./workspace.ts"

/** The first intent that answers is used, so specific cues come before general ones. */
const INTENTS: ReadonlyArray<Intent> = [
  documents,
  greeting,
  thanks,
  draftSkill,
  runAutomation,
  ...DURING_CALL,
  automations,
  createSkill,
  logNote,
  saveDraft,
  sendToSlack,
  addToDriveNotes,
  followUp,
  ...WORKSPACE,
  debrief,
  research,
  prepare,
  agenda,
  joinCall,
  changeCalendar,
  connect,
  today,
  dealsOverview,
  dealStatus,
]

/** Tried if none of the intents above has answered. */
const LAST_RESORTS: ReadonlyArray<Intent> = [searchDocuments, customer, ownCall]

/** Removes meeting titles, which may contain the cue of another intent: "Prepare me for Weekly pipeline review". */
const withoutTitles = ({ person, text, world }: Turn): string =>
  world.calendar
    .meetingsOf(person)
    .reduce((rest, { title }) => (title.includes(" ") ? rest.replace(title, "it") : rest), text)

const firstAnswer = (intents: ReadonlyArray<Intent>, turn: Turn): Reply | undefined => {
  const request = withoutTitles(turn)
  for (const { answer, cue } of intents) {
    const reply = cue.test(request) && answer(turn)
    if (reply) return reply
  }
  return undefined
}

const chooseReply = (turn: Turn): Reply => {
  const skill = skillInvokedBy(turn.world, turn.person.id, turn.text)
  if (!skill) return firstAnswer(INTENTS, turn) ?? firstAnswer(LAST_RESORTS, turn) ?? fallbackReply()
  turn.steps.push({ toolName: "load_skill", label: `Using the skill “${skill.name}”`, args: { name: skill.name } })
  const reply = firstAnswer(INTENTS, turn)
  return { ...(reply ? withSkillNote(reply, skill) : showSkill(turn, skill)), skillId: skill.id }
}

/** Applies two of the personality scales. `wording.ts` applies the other two. */
const inUsersStyle = (turn: Turn, reply: Reply): Reply => {
  const { person, world } = turn
  const { communicationStyle, initiative } = world.personality.of(person.id)
  const isWanted = (action: NonNullable<Reply["actions"]>[number]) =>
    action.type === "suggestion_chips" && action.kind === "offer" ? initiative > 1 && action.chips.length > 0 : true
  // No opener for an automation's run: nobody has just asked, and the first line is used as the run's summary.
  const opener = communicationStyle === 3 && !automationAtWork(turn) ? `Happy to, ${firstName(person.name)}!\n\n` : ""
  return { ...reply, text: opener + reply.text, actions: (reply.actions ?? []).filter(isWanted) }
}

/** Chooses the assistant's reply. It is deterministic: the same state and text always give the same reply. */
export const answer = (turn: Turn): Reply => {
  const reply = chooseReply(turn)
  // A remark isn't restyled, because that could remove its suggestion chips, which are its point.
  return turn.steps.length === 0 ? { ...reply, isRemark: true } : inUsersStyle(turn, reply)
}
