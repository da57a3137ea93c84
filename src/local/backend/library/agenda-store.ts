import type { StoreDeps } from "../events.ts"

export const makeAgendaStore = (_deps: StoreDeps) => ({})
