import { Atom } from "effect/reactivity"
import { useEffect, useEffectEvent, useState } from "react"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { sharedStream, useStream } from "#web/api/hooks/shared-stream.ts"
import { connectionOf } from "#web/api/streams/follow-stream.ts"
import { streamSseEvents } from "#web/api/streams/stream-sse-events.ts"
import { ThreadEventFrame } from "#web/api/threads/thread-events.ts"

/** A finished message stays this long before the stored one is asked for. */
export const MESSAGE_END_DELAY_MS = 300

const threadEvents = Atom.family((id: string) => {
  const url = `${API_V1_PREFIX}/threads/${encodeURIComponent(id)}/events`
  return sharedStream({ connect: connectionOf(() => streamSseEvents({ url, schema: ThreadEventFrame })), retry: null })
})

interface Heard {
  readonly threadId: string | null
  readonly streamingMessage: { readonly id: string; readonly content: string } | null
  readonly isStreaming: boolean
  /** A message has ended, and `onMessageEnd` hasn't been called for it yet. */
  readonly hasEnded: boolean
}

const nothingHeard = (threadId: string | null): Heard => ({
  threadId,
  streamingMessage: null,
  isStreaming: false,
  hasEnded: false,
})

/** Follows the messages that reach a thread outside the user's turn. A stream that drops stays closed. */
export const useThreadEvents = (threadId: string | null, { onMessageEnd }: { readonly onMessageEnd?: () => void }) => {
  const [heard, setHeard] = useState(() => nothingHeard(threadId))
  if (heard.threadId !== threadId) setHeard(nothingHeard(threadId))
  const change = (changesOf: (held: Heard) => Partial<Heard>) => setHeard((held) => ({ ...held, ...changesOf(held) }))

  useStream(threadId ? threadEvents(threadId) : null, {
    onEvent: ({ content, messageId, type }) => {
      if (type === "message_start" && messageId) {
        change(() => ({ streamingMessage: { id: messageId, content: "" }, isStreaming: true }))
      } else if (type === "message_chunk" && content) {
        change(({ streamingMessage: message }) => ({
          streamingMessage: message && { id: message.id, content: message.content + content },
        }))
      } else if (type === "message_end") {
        change(() => ({ isStreaming: false, hasEnded: true }))
      } else if (type === "system_event") {
        onMessageEnd?.()
      }
    },
    onEnd: () => change(() => ({ isStreaming: false })),
  })

  const finishMessage = useEffectEvent(() => {
    // The next message may have begun meanwhile.
    change(({ isStreaming }) => ({ hasEnded: false, ...(!isStreaming && { streamingMessage: null }) }))
    onMessageEnd?.()
  })
  useEffect(() => {
    if (!heard.hasEnded) return
    const timer = setTimeout(() => finishMessage(), MESSAGE_END_DELAY_MS)
    return () => clearTimeout(timer)
  }, [heard.hasEnded])

  return { streamingMessage: heard.streamingMessage, isStreaming: heard.isStreaming }
}
