import { TARGET_IN_WORDS } from "../../automations/automation-words.ts"
import { existingCard, offerCard } from "../../automations/cards.ts"
import { openSubjectsOf } from "../../automations/subjects.ts"
import { CRM_NOTE, FOLLOW_UP, MEETING_PREP } from "../../automations/templates.ts"
import { automationAtWork } from "../knowledge/automation-run.ts"
import { bold, bullets, counted, paragraphs } from "../wording.ts"
import type { Intent } from "./intent.ts"
import { chips } from "./offers.ts"

const OFFERS = [
  { cue: /\b(log|notes?|hubspot|crm)\b/i, template: CRM_NOTE, prompt: "Automate my HubSpot notes" },
  { cue: /\b(follow[- ]?ups?|e-?mails?)\b/i, template: FOLLOW_UP, prompt: "Automate my follow-ups" },
  { cue: /\b(prep\w*|brief\w*)\b/i, template: MEETING_PREP, prompt: "Automate my meeting prep" },
]

/** Starts a run, which posts its result to the automation's target thread as usual, or a retry card if it fails. */
export const runAutomation: Intent = {
  cue: /^(please )?(run|start|try)\b/i,
  answer: (turn) => {
    const { person, steps, text, world } = turn
    const automation = world.automations.all
      .filter(({ name, ownerId }) => ownerId === person.id && text.toLowerCase().includes(name.toLowerCase()))
      .toSorted((one, other) => other.name.length - one.name.length)[0]
    if (!automation || automationAtWork(turn)) return null

    const { name, postTarget } = automation
    const isIdle = () => world.automations.runsOf(automation).every(({ endedAt }) => endedAt)
    if (!isIdle()) return { text: `${bold(name)} is running already.` }
    const [subject] = openSubjectsOf(world, automation)
    if (!subject) return { text: `None of your upcoming meetings is one that ${bold(name)} runs for.` }

    steps.push({ toolName: "run_automation", label: "Starting the automation", args: { name } })
    return {
      title: `Run ${name}`,
      text: `I started ${bold(name)} for ${bold(subject.meeting.title)}. It posts to ${TARGET_IN_WORDS[postTarget]}.`,
      save: () => {
        // The automation may have been deleted or started while the reply was streamed.
        if (world.automations.all.includes(automation) && isIdle()) world.automations.requestRun(automation, subject)
      },
    }
  },
}

export const automations: Intent = {
  cue: /\bautomat\w+|\b(before|after) (every|each) (\w+ )?(meeting|call)\b/i,
  answer: (turn) => {
    // The instructions of an automation may contain these words too, such as "Before each meeting".
    if (automationAtWork(turn)) return null
    const { person, text, world } = turn
    const title = "Automations"
    const own = world.automations.all.filter(({ ownerId }) => ownerId === person.id)
    const offer = OFFERS.find(({ cue }) => cue.test(text))
    const held = own.find(({ name, templateId }) => text.includes(name) || (offer && templateId === offer.template.id))
    if (held) {
      return {
        title,
        text: `You have an automation for that, and it is ${held.enabled ? "on" : "paused"}.`,
        actions: [existingCard(world, held), chips(`Run ${held.name} now`)],
      }
    }
    if (offer)
      return {
        title,
        text: "I can do that by myself from now on.",
        actions: [offerCard(world, person, offer.template)],
      }
    return {
      title,
      text: paragraphs(
        own.length > 0
          ? `You have ${counted(own.length, "automation")}:`
          : "I can work by myself around your meetings.",
        bullets(own.map(({ enabled, name }) => `${bold(name)}: ${enabled ? "on" : "paused"}`)),
        "What should I take over?",
      ),
      actions: [chips(...OFFERS.map(({ prompt }) => prompt))],
    }
  },
}
