/*
 * Seeds the automations, starts their schedule and keeps both in step with the rest of the world.
 * Requests for a run become manual runs, and changes to the calendar or to a user's organisation
 * lead to another check of the schedule.
 */
import { UserId } from "#contract/common/identifiers.ts"
import type { SeededPeople, World } from "../world.ts"
import { seedAutomations } from "./automation-seed.ts"
import { startRun } from "./runs/run-attempt.ts"
import { checkSchedule } from "./runs/schedule.ts"

/** Moves a user's automations to their new organisation. Runs that were due while they had no access are skipped. */
const followOwner = (world: World, ownerId: UserId): void => {
  if (world.people.removedFrom.has(ownerId)) return
  const { organizationId } = world.people.byId.get(ownerId)!
  for (const automation of world.automations.all) {
    // Has to happen before checkSchedule, which ignores runs that were due before armedAt.
    if (automation.ownerId === ownerId) Object.assign(automation, { organizationId, armedAt: world.now() })
  }
  checkSchedule(world)
}

export const startAutomations = (world: World, { mara }: SeededPeople): void => {
  seedAutomations(world, mara)
  checkSchedule(world)
  world.on("runRequests", ({ automation, subject }) => startRun(world, automation, subject, "manual"))
  world.on("session", ({ _tag }, to) => {
    if (_tag === "organization_changed") followOwner(world, UserId.make(to))
    if (_tag === "calendar_changed") checkSchedule(world)
  })
}
