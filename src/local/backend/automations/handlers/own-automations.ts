import { Effect } from "effect"
import { AutomationsNotFound } from "#web/api/automations/automation-errors.ts"
import { findOwn } from "../../ownership.ts"
import type { World } from "../../world.ts"

export const notFound = new AutomationsNotFound()

export const ownAutomation = ({ automations }: World, id: string) => findOwn(automations.all, id, notFound)

export const ownRun = Effect.fnUntraced(function* (world: World, id: string) {
  const run = yield* findOwn(world.automations.runs, id, notFound)
  return { run, automation: yield* ownAutomation(world, run.automationId) }
})
