import type { Served } from "../serving.ts"
import { whisperHandlers } from "./whisper-handlers.ts"

export const companionApi: ReadonlyArray<Served> = [whisperHandlers]
