import type { SeededPeople, World } from "../world.ts"

export const startTeam = (_world: World, _people: SeededPeople): void => {}
