/*
 * Collects the first-run, research and human-led handler groups into one list for serving.
 */
import type { Served } from "../serving.ts"
import { firstRunHandlers, researchHandlers } from "./first-run-handlers.ts"
import { humanLedHandlers } from "./human-led-handlers.ts"

export const onboardingApi: ReadonlyArray<Served> = [firstRunHandlers, researchHandlers, humanLedHandlers]
