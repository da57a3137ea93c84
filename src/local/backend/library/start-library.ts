import type { SeededPeople, World } from "../world.ts"
import { followCallsWithAgendas } from "./agenda-phases.ts"

export const startLibrary = (world: World, _people: SeededPeople): void => {
  followCallsWithAgendas(world)
}
