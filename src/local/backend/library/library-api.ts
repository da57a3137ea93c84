import type { Served } from "../serving.ts"

export const libraryApi: ReadonlyArray<Served> = []
