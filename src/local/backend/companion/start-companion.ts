import type { SeededPeople, World } from "../world.ts"

export const startCompanion = (_world: World, _people: SeededPeople): void => {}
