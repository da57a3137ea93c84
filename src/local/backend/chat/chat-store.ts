import type { StoreDeps } from "../events.ts"

export const makeChatStore = (_deps: StoreDeps) => ({})
