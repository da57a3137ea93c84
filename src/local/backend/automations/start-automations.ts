import type { SeededPeople, World } from "../world.ts"
import { seedAutomations } from "./automation-seed.ts"
import { checkSchedule } from "./runs/schedule.ts"

export const startAutomations = (world: World, { mara }: SeededPeople): void => {
  seedAutomations(world, mara)
  checkSchedule(world)
  world.on("session", ({ _tag }) => {
    if (_tag === "calendar_changed") checkSchedule(world)
  })
}
