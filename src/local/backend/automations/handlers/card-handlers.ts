import { Effect } from "effect"
import type { EntityCardAction } from "#web/api/actions/action-records.ts"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import { InvalidCardAction } from "#web/api/automations/automation-errors.ts"
import type { AutomationCardAction } from "#web/api/automations/automation-requests.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { findOwn } from "../../ownership.ts"
import { serve } from "../../serving.ts"
import type { World } from "../../world.ts"
import { createAutomation, deleteAutomation, setAutomationEnabled } from "../automation-writes.ts"
import { isUsable } from "../connector-states.ts"
import { LEAD_TIME, TEMPLATES, withLeadTime } from "../templates.ts"
import { inventName } from "../validation.ts"
import { notFound, ownAutomation } from "./own-automations.ts"

const RESOLUTIONS = { turn_on: "turned_on", turn_off: "paused", skip: "skipped", delete: "deleted" } as const

const isClickedCard =
  ({ action, automationId, templateId }: AutomationCardAction) =>
  (card: ConversationalAction): card is EntityCardAction =>
    card.type === "entity_card" &&
    card.status === "pending" &&
    card.actions.includes(action) &&
    (automationId ? card.automationId === automationId : card.templateId === templateId)

const turnOnOffer = Effect.fnUntraced(function* (world: World, card: EntityCardAction, click: AutomationCardAction) {
  const person = yield* world.people.caller
  const template = TEMPLATES.find(({ id }) => id === card.templateId)
  if (!template?.defaultTrigger) return yield* new InvalidCardAction()

  // The user may have accepted the same offer in another thread already.
  const held = world.automations.all.findLast(
    ({ ownerId, templateId }) => ownerId === person.id && templateId === template.id,
  )
  if (held) {
    setAutomationEnabled(world, held, true)
    return held
  }

  const offered = card.adjustments.find(({ name }) => name === LEAD_TIME)?.value
  const leadTime = offered === undefined ? undefined : (click.adjustments?.[LEAD_TIME] ?? offered)
  const connectors = click.connectors ?? card.connectors.map(({ id }) => id).filter((id) => isUsable(world, person, id))
  return yield* createAutomation(world, person, {
    name: inventName(world, person, template.name),
    templateId: template.id,
    instructions: card.instructions,
    trigger: leadTime === undefined ? template.defaultTrigger : withLeadTime(template.defaultTrigger, leadTime),
    postTarget: template.postTarget,
    originThreadId: click.threadId,
    originCardMessageId: click.messageId,
    connectors,
    requiredConnectors: template.requiredConnectors?.filter((id) => connectors.includes(id)) ?? [],
  })
})

const carryOut = Effect.fnUntraced(function* (world: World, card: EntityCardAction, click: AutomationCardAction) {
  if (click.action === "skip") return null
  if (card.automationId === undefined) return yield* turnOnOffer(world, card, click)
  const automation = yield* ownAutomation(world, card.automationId)
  if (click.action === "delete") deleteAutomation(world, automation)
  else setAutomationEnabled(world, automation, click.action === "turn_on")
  return click.action === "delete" ? null : automation
})

export const cardHandlers = serve(AutomationsGroup, ({ world }) => ({
  cardAction: Effect.fnUntraced(function* ({ payload: click }) {
    const thread = yield* findOwn(world.threads.all, click.threadId, notFound)
    const card = thread.messages.find(({ id }) => id === click.messageId)?.actions?.find(isClickedCard(click))
    if (!card) return yield* new InvalidCardAction()
    const automation = yield* carryOut(world, card, click)
    const status = click.action === "skip" ? "dismissed" : "completed"
    world.threads.changeActions(thread, click.messageId, (action) =>
      action === card ? { ...card, status, resolution: RESOLUTIONS[click.action] } : action,
    )
    return automation
  }),
}))
