import { Effect, Latch, Stream } from "effect"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import type { AgentStreamEvent, MetadataEvent } from "#web/api/agent/agent-stream-event.ts"
import { brokenStream } from "#web/api/streams/sse-body.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import type { GenerationStream } from "./agent-requests.ts"

export const SLOW_NOTICE_MS = 45_000
export const WATCHDOG_MS = 120_000
export const RECOVERY_WATCHDOG_MS = 15_000

/** One stream that is being followed, with what it has delivered. */
export interface StreamRun {
  readonly eventCount: () => number
  /** The tokens of this run alone. */
  readonly ownText: () => string
  /** The carried text until the first token, which replaces it: a replay starts from the beginning. */
  readonly text: () => string
  readonly metadata: () => MetadataEvent | undefined
  /** Ends the request and the timers. No handler is called afterwards. */
  readonly stop: () => void
  /**
   * Like `stop`, but a request without an event so far goes on until its first: aborted, it might never arrive. Calls
   * back with whether one has come.
   */
  readonly stopOnceAnswered: (onOutcome: (isAnswered: boolean) => void) => void
}

interface RunOptions {
  readonly carriedText: string
  /** A recovery run has little patience, and gives no slow notice. */
  readonly isRecovery: boolean
  readonly onEvent: (event: AgentStreamEvent) => void
  readonly onSlow: () => void
  /** The run has stopped by itself. */
  readonly onOver: (how: "ended" | "stalled" | SSEStreamError) => void
}

export const startStreamRun = (stream: GenerationStream, options: RunOptions): StreamRun => {
  const { carriedText, isRecovery, onEvent, onOver, onSlow } = options
  const stopped = Latch.makeUnsafe(false)
  let isStopped = false
  let eventCount = 0
  let tokens: string | undefined
  let metadata: MetadataEvent | undefined
  let tellOutcome: ((isAnswered: boolean) => void) | undefined
  let timers: ReadonlyArray<ReturnType<typeof setTimeout>> = []

  const clearTimers = () => timers.forEach((timer) => clearTimeout(timer))

  const stop = () => {
    isStopped = true
    clearTimers()
    stopped.openUnsafe()
  }

  const stopOnceAnswered: StreamRun["stopOnceAnswered"] = (onOutcome) => {
    if (eventCount > 0 || isStopped) {
      stop()
      return onOutcome(eventCount > 0)
    }
    tellOutcome = onOutcome
    isStopped = true
    clearTimers()
    timers = [setTimeout(stop, WATCHDOG_MS)]
  }

  const finish: RunOptions["onOver"] = (how) => {
    if (isStopped) {
      clearTimers()
      return tellOutcome?.(false)
    }
    stop()
    onOver(how)
  }

  const restartTimers = () => {
    clearTimers()
    const watchdog = setTimeout(() => finish("stalled"), isRecovery ? RECOVERY_WATCHDOG_MS : WATCHDOG_MS)
    timers = isRecovery ? [watchdog] : [watchdog, setTimeout(onSlow, SLOW_NOTICE_MS)]
  }

  const take = (event: AgentStreamEvent) => {
    if (isStopped) {
      tellOutcome?.(true)
      tellOutcome = undefined
      return stop()
    }
    eventCount++
    restartTimers()
    if (event._tag === "token") tokens = (tokens ?? "") + event.content
    if (event._tag === "metadata") metadata = event
    onEvent(event)
  }

  restartTimers()
  const following = Stream.runForEach(stream, (event) => Effect.sync(() => take(event)))
  runInSession(Effect.raceFirst(following, stopped.await)).then(
    () => finish("ended"),
    (error: unknown) => finish(error instanceof SSEStreamError ? error : brokenStream(error)),
  )

  return {
    eventCount: () => eventCount,
    ownText: () => tokens ?? "",
    text: () => tokens ?? carriedText,
    metadata: () => metadata,
    stop,
    stopOnceAnswered,
  }
}
