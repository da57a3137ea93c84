import type { StoreDeps } from "../events.ts"

export const makeTeamStore = (_deps: StoreDeps) => ({})
