import type { SeededPeople, World } from "../world.ts"

export const startAutomations = (_world: World, _people: SeededPeople): void => {}
