import type { StoreDeps } from "../events.ts"

export const makeAutomationStore = (_deps: StoreDeps) => ({})
