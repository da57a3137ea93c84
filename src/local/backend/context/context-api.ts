import type { Served } from "../serving.ts"

export const contextApi: ReadonlyArray<Served> = []
