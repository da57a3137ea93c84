/*
 * Fills the world with its initial deals, threads and attached work. It then listens for changes
 * to data sources, so that approvals already waiting are resolved when the user's policy settles
 * them.
 */
import { IDRIS_CONVERSATIONS } from "../threads/seeded-conversations.ts"
import { attachSeededWork, seedThreads } from "../threads/thread-seed.ts"
import type { SeededPeople, World } from "../world.ts"
import { seededDeals } from "./knowledge/deal-seed.ts"
import { resolveByPolicy } from "./turns/approvals.ts"

export const startAssistant = (world: World, people: SeededPeople): void => {
  world.assistant.deals.push(...seededDeals(people, world.now()))
  seedThreads(world, people.idris.id, world.now(), IDRIS_CONVERSATIONS)
  attachSeededWork(world)
  world.on("dataSources", (_event, userId) => resolveByPolicy(world, userId))
}
