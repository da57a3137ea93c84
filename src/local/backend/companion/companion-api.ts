import type { Served } from "../serving.ts"

export const companionApi: ReadonlyArray<Served> = []
