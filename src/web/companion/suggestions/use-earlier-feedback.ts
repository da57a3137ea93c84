import { RegistryContext } from "@effect/atom-react"
import { use, useEffect } from "react"
import { followStream } from "#web/api/streams/follow-stream.ts"
import { feedbackEntityKey } from "./feedback-rows.ts"
import { rememberFeedbackScore } from "./feedback-score-cache.ts"
import { FEEDBACK_SETTLE_MS } from "./whisper-session.ts"
import { whisperSource } from "./whisper-stream.ts"

/**
 * Reads the thumbs of calls that are over into the cache that all views show. A browser has few connections, so the calls
 * take turns, and each connection is closed once it has replayed what is stored.
 */
export const useEarlierFeedback = (botSessionIds: ReadonlyArray<string>): void => {
  const registry = use(RegistryContext)
  const joinedIds = botSessionIds.join()
  useEffect(() => {
    let stop = () => {}
    const read = ([id, ...others]: ReadonlyArray<string>): void => {
      if (!id) return
      let timer: ReturnType<typeof setTimeout>
      const goOn = () => {
        stop()
        read(others)
      }
      const goOnWhenQuiet = () => {
        clearTimeout(timer)
        timer = setTimeout(goOn, FEEDBACK_SETTLE_MS)
      }
      const disconnect = followStream(
        whisperSource(id, () => false),
        {
          onOpen: goOnWhenQuiet,
          onEvent: (event) => {
            goOnWhenQuiet()
            if (!("entityId" in event)) return
            const key = feedbackEntityKey(event.entityType, event.entityId)
            rememberFeedbackScore(registry, key, "cleared" in event ? null : event.score)
          },
          onEnd: goOn,
        },
      )
      stop = () => {
        clearTimeout(timer)
        disconnect()
      }
    }
    read(joinedIds.split(","))
    return () => stop()
  }, [joinedIds, registry])
}
