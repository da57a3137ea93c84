import type { Served } from "../serving.ts"

export const automationsApi: ReadonlyArray<Served> = []
