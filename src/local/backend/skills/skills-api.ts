import type { Served } from "../serving.ts"

export const skillsApi: ReadonlyArray<Served> = []
