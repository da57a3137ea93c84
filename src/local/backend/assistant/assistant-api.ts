import type { Served } from "../serving.ts"

export const assistantApi: ReadonlyArray<Served> = []
