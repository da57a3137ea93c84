/*
 * Creates, changes, switches and deletes automations on behalf of the API and the assistant's
 * cards. User input is tidied and validated before the store is touched, so a refusal leaves
 * nothing half written. Whatever may alter when runs are due ends with a check of the schedule.
 */
import { Array as Arrays, Effect } from "effect"
import type { AutomationChange, AutomationCreate } from "#web/api/automations/automation-requests.ts"
import type { Automation } from "#web/api/automations/automation.ts"
import type { Person } from "../people/people-store.ts"
import type { World } from "../world.ts"
import type { StoredAutomation } from "./automation-store.ts"
import { runThreadOf } from "./runs/run-attempt.ts"
import { checkSchedule } from "./runs/schedule.ts"
import { ownerOf } from "./subjects.ts"
import { inventName, refusalOfDefinition } from "./validation.ts"

/**
 * Only fields that are present are tidied. Absent ones must stay absent, or a patch would
 * overwrite stored values with undefined.
 */
const tidied = <Fields extends AutomationChange>(fields: Fields): Fields => ({
  ...fields,
  ...(fields.name !== undefined && { name: fields.name.trim() }),
  ...(fields.instructions !== undefined && { instructions: fields.instructions.trim() }),
  ...(fields.connectors && { connectors: Arrays.dedupe(fields.connectors) }),
  ...(fields.requiredConnectors && { requiredConnectors: Arrays.dedupe(fields.requiredConnectors) }),
})

export const createAutomation = Effect.fnUntraced(function* (
  world: World,
  person: Person,
  fields: Omit<AutomationCreate, "source"> & Pick<Automation, "originCardMessageId">,
) {
  // Only a missing name is invented. A blank one is trimmed to an empty string and left for
  // validation to refuse.
  const definition = tidied({ ...fields, name: fields.name ?? inventName(world, person, fields.instructions) })
  const refusal = refusalOfDefinition(world, person, definition)
  if (refusal) return yield* refusal
  const automation = world.automations.add(person, definition)
  checkSchedule(world)
  return automation
})

export const changeAutomation = Effect.fnUntraced(function* (
  world: World,
  automation: StoredAutomation,
  patch: AutomationChange,
) {
  const change = tidied(patch)
  // Validates the merged result, so that a changed field is checked against the ones that stay.
  // The stored automation is passed too, for comparison with what it already had.
  const refusal = refusalOfDefinition(world, ownerOf(world, automation), { ...automation, ...change }, automation)
  if (refusal) return yield* refusal
  world.automations.change(automation, change)
  checkSchedule(world)
  return automation
})

/**
 * Needs no validation, as the definition stays the same. The store re-arms the automation only if
 * it was off.
 */
export const setAutomationEnabled = (world: World, automation: StoredAutomation, enabled: boolean): void => {
  world.automations.change(automation, { enabled })
  checkSchedule(world)
}

/** Also deletes its runs and their conversations, and cancels a running turn. Messages posted elsewhere stay. */
export const deleteAutomation = (world: World, automation: StoredAutomation): void => {
  // Collected before the removal, which deletes the runs that lead to these threads. Runs without
  // a thread are dropped.
  const conversations = world.automations.runsOf(automation).flatMap((run) => runThreadOf(world, run) ?? [])
  world.automations.remove(automation)
  conversations.forEach((thread) => world.threads.remove(thread))
}
