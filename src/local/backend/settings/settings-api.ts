import type { Served } from "../serving.ts"

export const settingsApi: ReadonlyArray<Served> = []
