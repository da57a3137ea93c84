import type { StoreDeps } from "../events.ts"

export const makeCompanionStore = (_deps: StoreDeps) => ({})
