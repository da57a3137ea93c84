/*
 * Turns the event frames of one thread into the message that is being streamed, and tells the
 * caller when stored messages are worth reading again. Start, chunk and end frames update one
 * state object, which belongs to a single thread and is replaced when the thread changes. An ended
 * message stays visible until its timer fires, which then reports it through `onMessageEnd`.
 * System events and a reopened stream are reported at once.
 */
import { Atom } from "effect/reactivity"
import { useEffect, useRef, useState } from "react"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { sharedStream, useStream } from "#web/api/hooks/shared-stream.ts"
import { connectionOf } from "#web/api/streams/follow-stream.ts"
import type { RetryPolicy } from "#web/api/streams/retry-policy.ts"
import { streamSseEvents } from "#web/api/streams/stream-sse-events.ts"
import { ThreadEventFrame } from "#web/api/threads/thread-events.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"

/** A finished message stays this long before the stored one is asked for. */
export const MESSAGE_END_DELAY_MS = 300

const RETRY: RetryPolicy = {
  firstMs: 1000,
  maxMs: 30_000,
  jitter: 1,
  resetAfterOpenMs: 30_000,
  // A closing without a failure has no status, so it is retried like other errors. Only a 404 is
  // final.
  shouldRetry: (failure) => failure?.status !== 404,
  givesWay: () => true,
}

/**
 * The family returns the same atom for the same id, so views of one thread share its stream.
 */
const threadEvents = Atom.family((id: string) => {
  const url = `${API_V1_PREFIX}/threads/${encodeURIComponent(id)}/events`
  const connect = connectionOf((onOpen) => streamSseEvents({ url, schema: ThreadEventFrame, onOpen }))
  return sharedStream({ connect, retry: RETRY })
})

interface Heard {
  readonly threadId: string | null
  readonly streamingMessage: { readonly id: string; readonly content: string } | null
  /**
   * Turns false at the end of a message or the loss of the stream, while `streamingMessage` may
   * stay for longer.
   */
  readonly isStreaming: boolean
  /** Messages that have ended, and for which `onMessageEnd` hasn't been called yet. */
  readonly endedCount: number
}

const nothingHeard = (threadId: string | null): Heard => ({
  threadId,
  streamingMessage: null,
  isStreaming: false,
  endedCount: 0,
})

/** Follows the messages that reach a thread outside the user's turn. */
export const useThreadEvents = (threadId: string | null, { onMessageEnd }: { readonly onMessageEnd?: () => void }) => {
  const [heard, setHeard] = useState(() => nothingHeard(threadId))
  // Setting state during render makes React render again before it shows anything, so the old
  // thread's message never appears under the new one. The comparison keeps this from looping.
  if (heard.threadId !== threadId) setHeard(nothingHeard(threadId))
  const change = (changesOf: (held: Heard) => Partial<Heard>) => setHeard((held) => ({ ...held, ...changesOf(held) }))

  const timers = useRef(new Set<ReturnType<typeof setTimeout>>())
  // Without this cleanup, a timer of the previous thread would lower the new thread's `endedCount`
  // below zero and report an end that isn't its own.
  useEffect(() => {
    const running = timers.current
    return () => {
      for (const timer of running) clearTimeout(timer)
      running.clear()
    }
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- another thread's messages aren't read for this one
  }, [threadId])
  const { finishMessage } = useStableHandlers({
    finishMessage: () => {
      // The next message may have begun meanwhile.
      change(({ endedCount, isStreaming, streamingMessage }) => ({
        endedCount: endedCount - 1,
        streamingMessage: isStreaming || endedCount > 1 ? streamingMessage : null,
      }))
      onMessageEnd?.()
    },
  })

  useStream(threadId ? threadEvents(threadId) : null, {
    onEvent: ({ content, messageId, type }) => {
      // A start without an id is ignored, and later chunks then go to the message already held, if
      // there is one.
      if (type === "message_start" && messageId) {
        change(() => ({ streamingMessage: { id: messageId, content: "" }, isStreaming: true }))
      } else if (type === "message_chunk" && content) {
        change(({ streamingMessage: message }) => ({
          streamingMessage: message && { id: message.id, content: message.content + content },
        }))
      } else if (type === "message_end") {
        change(({ endedCount }) => ({ isStreaming: false, endedCount: endedCount + 1 }))
        // Each end gets its own timer instead of restarting a shared one, so two ends within 300
        // ms give two reports.
        timers.current.add(setTimeout(finishMessage, MESSAGE_END_DELAY_MS))
      } else if (type === "system_event") {
        onMessageEnd?.()
      }
    },
    // What was said meanwhile is stored.
    onOpen: (isReopen) => isReopen && onMessageEnd?.(),
    // The text received so far stays visible. Only the streaming mark is removed.
    onDrop: () => change(() => ({ isStreaming: false })),
    onEnd: () => change(() => ({ isStreaming: false })),
  })

  return { streamingMessage: heard.streamingMessage, isStreaming: heard.isStreaming }
}
