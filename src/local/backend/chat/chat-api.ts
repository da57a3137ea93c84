import type { Served } from "../serving.ts"

export const chatApi: ReadonlyArray<Served> = []
