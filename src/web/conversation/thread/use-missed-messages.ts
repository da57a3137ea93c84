import { useEffect, useEffectEvent, useRef } from "react"
import { useNewThreadEvents } from "#web/threads/events/use-new-thread-events.ts"

/** Long enough for the thread's own stream, while that is open, to deliver the message first. */
export const MISSED_MESSAGE_DELAY_MS = 2000

interface Options {
  readonly threadId: string
  /** The stored ones. */
  readonly messages: ReadonlyArray<{ readonly createdAt?: string | undefined }>
  readonly isGenerating: boolean
  readonly onRefreshMessages: () => void
}

/**
 * Reads the thread again for a message that only the user's event stream has told of. While the thread's own stream
 * reconnects, an open thread would show late what the assistant posts after a call.
 */
export const useMissedMessages = ({ isGenerating, messages, onRefreshMessages, threadId }: Options): void => {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const catchUp = useEffectEvent((lastMessageAt: string) => {
    const isHere = messages.some(({ createdAt = "" }) => Date.parse(createdAt) >= Date.parse(lastMessageAt))
    // The thread is read again at the end of each turn anyway.
    if (!isHere && !isGenerating) onRefreshMessages()
  })
  useEffect(() => () => clearTimeout(timer.current), [])

  useNewThreadEvents((events) => {
    const activity = events.findLast((event) => event.type === "thread_activity" && event.threadId === threadId)
    if (activity?.type !== "thread_activity") return
    clearTimeout(timer.current)
    timer.current = setTimeout(() => catchUp(activity.lastMessageAt), MISSED_MESSAGE_DELAY_MS)
  })
}
