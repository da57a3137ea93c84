import type { StoreDeps } from "../events.ts"

export const makeContextStore = (_deps: StoreDeps) => ({})
