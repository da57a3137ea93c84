import type { SeededPeople, World } from "../world.ts"

export const startLibrary = (_world: World, _people: SeededPeople): void => {}
