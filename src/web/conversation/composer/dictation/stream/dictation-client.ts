import { type DictationSessionCallbacks, startDictationStreamSession } from "./dictation-stream-session.ts"
import { makeDictationTicketCache } from "./dictation-ticket-cache.ts"

/** One composer's dictations. The ticket cache outlives each of them. */
export const makeDictationClient = () => {
  const tickets = makeDictationTicketCache()
  return {
    prefetch: tickets.warm,
    start: (callbacks: DictationSessionCallbacks) => startDictationStreamSession({ tickets }, callbacks),
  }
}
export type DictationClient = ReturnType<typeof makeDictationClient>
