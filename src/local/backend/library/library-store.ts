import type { StoreDeps } from "../events.ts"

export const makeLibraryStore = (_deps: StoreDeps) => ({})
