import type { Served } from "../serving.ts"

export const teamApi: ReadonlyArray<Served> = []
