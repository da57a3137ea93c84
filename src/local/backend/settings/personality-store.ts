import type { StoreDeps } from "../events.ts"

export const makePersonalityStore = (_deps: StoreDeps) => ({})
