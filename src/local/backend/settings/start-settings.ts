import type { SeededPeople, World } from "../world.ts"

export const startSettings = (_world: World, _people: SeededPeople): void => {}
