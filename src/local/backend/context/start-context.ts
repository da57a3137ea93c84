/*
 * Seeds the context stores, which needs the people's workspaces to exist.
 */
import type { SeededPeople, World } from "../world.ts"
import { seedContext } from "./context-seed.ts"

export const startContext = (world: World, people: SeededPeople): void => seedContext(world, people)
