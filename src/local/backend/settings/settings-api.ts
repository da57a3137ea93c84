/*
 * Gathers the handlers for personality and usage into one list.
 */
import type { Served } from "../serving.ts"
import { personalityHandlers } from "./personality-handlers.ts"
import { usageHandlers } from "./usage-handlers.ts"

export const settingsApi: ReadonlyArray<Served> = [personalityHandlers, usageHandlers]
