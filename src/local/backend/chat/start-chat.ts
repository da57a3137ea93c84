import type { SeededPeople, World } from "../world.ts"

export const startChat = (_world: World, _people: SeededPeople): void => {}
