import type { SeededPeople, World } from "../world.ts"

export const startContext = (_world: World, _people: SeededPeople): void => {}
