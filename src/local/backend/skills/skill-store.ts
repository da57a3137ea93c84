import type { StoreDeps } from "../events.ts"

export const makeSkillStore = (_deps: StoreDeps) => ({})
