import type { Served } from "../serving.ts"
import { agentHandlers } from "./handlers/agent-handlers.ts"

export const assistantApi: ReadonlyArray<Served> = [agentHandlers]
