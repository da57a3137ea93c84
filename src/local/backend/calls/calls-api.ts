import type { Served } from "../serving.ts"
import { botHandlers } from "./bot-handlers.ts"
import { liveCallHandlers } from "./live-call-handlers.ts"

export const callsApi: ReadonlyArray<Served> = [botHandlers, ...liveCallHandlers]
