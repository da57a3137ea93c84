import { RegistryContext } from "@effect/atom-react"
import { use } from "react"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { useNewThreadEvents } from "#web/threads/events/use-new-thread-events.ts"
import { callBotSessionsAtom, liveSessionsByPriority, upsertRead } from "../bots/call-bot-sessions.ts"

/** A new thread may be that of a bot which auto-join or another window has sent. */
export const useRelistBotSessions = (): void => {
  const registry = use(RegistryContext)
  const relist = async () => {
    // As a write, for its result that says when the user's session has ended meanwhile.
    const listed = await runWrite(registry, () => legacyCallBotsClient.listActiveSessions())
    if (listed.ok) {
      registry.update(callBotSessionsAtom, (known) => liveSessionsByPriority(listed.value).reduce(upsertRead, known))
    } else if (!listed.isAbandoned) {
      console.warn("Failed to list active sessions after thread-created", { error: listed.error })
    }
  }
  useNewThreadEvents((events) => {
    // At the stream's first open the sessions are being restored anyway.
    if (events.some((event) => event.type === "thread_list_changed" && !event.isFirstOpen)) void relist()
  })
}
