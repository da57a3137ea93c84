/*
 * Lists the handlers to serve for skills.
 */
import type { Served } from "../serving.ts"
import { skillHandlers } from "./skill-handlers.ts"

export const skillsApi: ReadonlyArray<Served> = [skillHandlers]
