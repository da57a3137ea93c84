import type { EntityCardAction } from "#web/api/actions/action-records.ts"
import type { AutomationTemplate } from "#web/api/automations/automation-template.ts"
import type { Person } from "../people/people-store.ts"
import type { World } from "../world.ts"
import type { StoredAutomation } from "./automation-store.ts"
import { TARGET_IN_WORDS, triggerInWords } from "./automation-words.ts"
import { connectorStateOf } from "./connector-states.ts"
import { ownerOf } from "./subjects.ts"
import { LEAD_TIME } from "./templates.ts"

const OPEN_CARD = { type: "entity_card", status: "pending", resolution: null } as const

const connectorRows = (
  world: World,
  person: Person,
  ids: ReadonlyArray<string>,
  required: ReadonlyArray<string> = [],
) => ids.map((id) => ({ ...connectorStateOf(world, person, id), required: required.includes(id) }))

/** The card with which the assistant offers to turn on a template. */
export const offerCard = (world: World, person: Person, template: AutomationTemplate): EntityCardAction => ({
  ...OPEN_CARD,
  mode: "offer",
  templateId: template.id,
  title: template.name,
  description: template.description,
  instructions: template.instructions,
  triggerInWords: template.triggerInWords,
  targetInWords: TARGET_IN_WORDS[template.postTarget],
  adjustments: template.adjustments.map(({ default: value, name }) => ({ name, value })),
  connectors: connectorRows(world, person, template.suggestedConnectors, template.requiredConnectors),
  actions: ["turn_on", "skip"],
})

/** The card for an automation that the user already has. */
export const existingCard = (world: World, automation: StoredAutomation): EntityCardAction => {
  const { connectors, enabled, id, instructions, name, postTarget, requiredConnectors, trigger } = automation
  return {
    ...OPEN_CARD,
    mode: "existing",
    automationId: id,
    enabled,
    title: name,
    description: "",
    instructions,
    triggerInWords: triggerInWords(trigger),
    targetInWords: TARGET_IN_WORDS[postTarget],
    adjustments: trigger.offsetMinutes < 0 ? [{ name: LEAD_TIME, value: -trigger.offsetMinutes }] : [],
    connectors: connectorRows(world, ownerOf(world, automation), connectors, requiredConnectors),
    actions: [enabled ? "turn_off" : "turn_on", "delete"],
  }
}
