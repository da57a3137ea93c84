import type { SeededPeople, World } from "../world.ts"

export const startAssistant = (_world: World, _people: SeededPeople): void => {}
