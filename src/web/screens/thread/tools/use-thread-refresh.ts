import { useEffect, useEffectEvent } from "react"
import { useThreadEvents } from "#web/conversation/thread/use-thread-events.ts"

/** What the backend posts right after a thread was opened, such as a greeting, is there by then. */
const OPENING_REFRESH_MS = 3000

interface Options {
  readonly threadId: string
  readonly isGenerating: boolean
  readonly onRefreshMessages: () => void
}

/** Reads the thread again whenever it may have changed without a turn of the user's. */
export const useThreadRefresh = ({ isGenerating, onRefreshMessages, threadId }: Options): void => {
  useThreadEvents(threadId, { onMessageEnd: onRefreshMessages })

  const refreshUnlessGenerating = useEffectEvent(() => {
    if (!isGenerating) onRefreshMessages()
  })
  useEffect(() => {
    const timer = setTimeout(() => refreshUnlessGenerating(), OPENING_REFRESH_MS)
    return () => clearTimeout(timer)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each thread that is shown begins anew
  }, [threadId])
}
