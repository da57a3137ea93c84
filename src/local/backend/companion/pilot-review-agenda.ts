import { calendarThreadKey } from "#web/api/threads/thread-key.ts"
import type { Call } from "../calls/call.ts"
import type { DraftTopic } from "../library/agenda-store.ts"
import type { World } from "../world.ts"

const PILOT_REVIEW_THREAD_KEY = calendarThreadKey("event-vessim-freight-pilot-review")

/** The simulated call covers all topics but the last. */
const TOPICS: ReadonlyArray<DraftTopic> = [
  { text: "Pilot results", kind: "ask" },
  { text: "Security", items: ["Where the data is kept", "Our security report"] },
  { text: "Rollout to the depots", kind: "ask" },
  { text: "An offer for all depots", kind: "decide" },
  { text: "A reference visit", kind: "ask" },
]

/** Adds the agenda when the call starts: before that, the meeting may have no thread to which it could belong. */
export const seedPilotReviewAgenda = ({ agendas, threads }: World, call: Call): void => {
  const thread = threads.all.find(({ id }) => id === call.threadId)
  if (thread?.externalKey !== PILOT_REVIEW_THREAD_KEY || agendas.ofThread(thread.id)) return
  agendas.save({ ownerId: call.ownerId, threadId: thread.id, title: thread.title, topics: TOPICS })
}
