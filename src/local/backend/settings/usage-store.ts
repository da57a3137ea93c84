import type { StoreDeps } from "../events.ts"

export const makeUsageStore = (_deps: StoreDeps) => ({})
