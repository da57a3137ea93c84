import type { StoreDeps } from "../events.ts"

export const makeAssistantStore = (_deps: StoreDeps) => ({})
