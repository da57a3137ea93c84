import type { SeededPeople, World } from "../world.ts"

export const startSkills = (_world: World, _people: SeededPeople): void => {}
