import { existingCard, offerCard } from "../../automations/cards.ts"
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

export const automations: Intent = {
  cue: /\bautomat\w+|\b(before|after) (every|each) (\w+ )?(meeting|call)\b/i,
  answer: (turn) => {
    // An automation's own instructions may well begin with "Before each meeting".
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
        actions: [existingCard(world, held)],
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
