/*
 * Gathers the handlers for automations, runs and cards into one list for the server.
 */
import type { Served } from "../serving.ts"
import { automationHandlers } from "./handlers/automation-handlers.ts"
import { cardHandlers } from "./handlers/card-handlers.ts"
import { runHandlers } from "./handlers/run-handlers.ts"

export const automationsApi: ReadonlyArray<Served> = [automationHandlers, runHandlers, cardHandlers]
