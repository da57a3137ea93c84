import { randomUUID } from "node:crypto"
import { Effect, Queue, Stream } from "effect"
import { type AgentStreamEvent, type TerminalAgentEvent } from "#web/api/agent/agent-stream-event.ts"

/** A reply that is being generated. Its events are kept, so that any number of readers can follow it from the start. */
export const makeGeneration = () => {
  const events: Array<AgentStreamEvent> = []
  const readers = new Set<(event: AgentStreamEvent | null) => void>()
  const { promise: ended, resolve } = Promise.withResolvers<TerminalAgentEvent>()
  let isRunning = true

  const emit = (event: AgentStreamEvent): void => {
    events.push(event)
    for (const read of readers) read(event)
  }

  return {
    id: randomUUID(),
    ended,
    isRunning: () => isRunning,
    eventCount: () => events.length,
    emit,

    /** Only the first call has an effect. If the generation is `lost`, its streams end without a terminal event. */
    end: (event: TerminalAgentEvent, { lost = false } = {}): void => {
      if (!isRunning) return
      isRunning = false
      if (!lost) emit(event)
      for (const read of readers) read(null)
      resolve(event)
    },

    /** Replays the events so far, then continues with new ones until the generation ends. */
    events: Stream.callback<AgentStreamEvent>((queue) => {
      const read = (event: AgentStreamEvent | null) =>
        void (event ? Queue.offerUnsafe(queue, event) : Queue.endUnsafe(queue))
      const join = () => {
        events.forEach(read)
        if (isRunning) readers.add(read)
        else read(null)
      }
      return Effect.acquireRelease(Effect.sync(join), () => Effect.sync(() => readers.delete(read)))
    }),
  }
}
export type Generation = ReturnType<typeof makeGeneration>
