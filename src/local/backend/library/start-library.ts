import type { SeededPeople, World } from "../world.ts"
import { followCallsWithAgendas } from "./agenda-phases.ts"
import { followThreadsWithArtifacts } from "./artifact-workspaces.ts"
import { announceEntryChanges } from "./entry-access.ts"
import { seedLibrary } from "./library-seed.ts"

export const startLibrary = (world: World, people: SeededPeople): void => {
  followThreadsWithArtifacts(world)
  seedLibrary(world, people)
  announceEntryChanges(world)
  followCallsWithAgendas(world)
}
