/*
 * Gathers the handlers for whispers, on-call actions and summaries in one list to serve.
 */
import type { Served } from "../serving.ts"
import { onCallHandlers } from "./on-call-handlers.ts"
import { summaryHandlers } from "./summary-handlers.ts"
import { whisperHandlers } from "./whisper-handlers.ts"

export const companionApi: ReadonlyArray<Served> = [whisperHandlers, onCallHandlers, summaryHandlers]
