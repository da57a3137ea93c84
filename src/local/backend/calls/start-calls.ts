import type { SeededPeople, World } from "../world.ts"

export const startCalls = (_world: World, _people: SeededPeople): void => {}
