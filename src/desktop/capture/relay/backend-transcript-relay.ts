import { Effect, Exit } from "effect"
import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import { logError, logInfo, logWarning, type WarningLogger } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { type Schedule, scheduleTimeout } from "../../common/timers.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { computeBackoffDelay } from "../../shell/backend/backoff-delay.ts"
import { type FailureDisposition, makeDeliveryPump } from "../../shell/backend/delivery-pump.ts"
import { makeSessionLivenessGate, type SessionEndReport } from "./session-liveness-gate.ts"
import {
  type DeliveryStats,
  type LossCause,
  type LossSummary,
  makeTranscriptLedger,
  type QueuedChunk,
} from "./transcript-ledger.ts"
import { toPostBody } from "./transcript-post-body.ts"

const DEFAULT_MAX_BUFFER_MS = 25 * 60_000

type BufferExhausted = LossSummary & { readonly maxBufferSize: number; readonly maxBufferMs: number }

export interface TranscriptRelayDeps {
  readonly apiClient: Pick<ApiClient, "getDesktopSession" | "postTranscript" | "reportClientDiagnostic">
  readonly runFork: RunFork
  readonly log: WarningLogger
  readonly now?: () => number
  readonly scheduleTimeout?: Schedule
  readonly maxBufferMs?: number
  readonly maxBufferSize?: number
  readonly baseRetryMs?: number
  readonly maxRetryMs?: number
  readonly teardownRetryBudgetMs?: number
  readonly onBufferExhausted?: (summary: BufferExhausted) => void
}

export interface TranscriptRelay {
  readonly send: (chunk: TranscriptChunk) => void
  /** Discards what is still queued for another session, and reports it as lost. */
  readonly setActiveSession: (sessionId: string | null) => void
  /** Delivers what is queued before the session is ended, and gives up when the backend keeps failing. */
  readonly flush: Effect.Effect<void>
  readonly onSessionNotActive: (listener: (sessionId: string) => void) => Unsubscribe
  /** Called at the very end of a quit. Reports a post that is still unanswered as lost. */
  readonly abandonPosts: () => void
  readonly takeDeliveryStats: (sessionId: string) => DeliveryStats
}

const logBufferExhausted = (summary: BufferExhausted) =>
  (summary.finalDropped > 0 ? logError : logWarning)("desktop.transcript.buffer.exhausted", { ...summary })

const reportFinalsLost = (apiClient: TranscriptRelayDeps["apiClient"], summary: LossSummary) => {
  const {
    interimAgedDropped: _aged,
    interimOverflowDropped: _over,
    interimSessionEndDropped: _end,
    ...context
  } = summary
  return Effect.catch(
    apiClient.reportClientDiagnostic({
      source: "transcript_relay",
      level: "warn",
      code: "transcript_finals_lost",
      context,
    }),
    ({ message }) => logWarning("desktop.transcript.finals_lost.unsent", { error: message, ...context }),
  )
}

const reportSessionEnd = (
  apiClient: TranscriptRelayDeps["apiClient"],
  { attemptCount, elapsedMs, reason, sessionId }: SessionEndReport,
) =>
  Effect.ignore(
    apiClient.reportClientDiagnostic({
      source: "session_liveness",
      level: "warn",
      code: `session_liveness_end_${reason}`,
      context: { sessionId, attemptCount, ...(elapsedMs !== null && { elapsedMs }) },
    }),
  )

/**
 * Sends the transcript to the backend, one chunk at a time and in order. During an outage it keeps the chunks in a
 * bounded queue, and counts and reports those that the queue has to drop.
 */
export const makeBackendTranscriptRelay = (deps: TranscriptRelayDeps): TranscriptRelay => {
  const { apiClient, log, now = Date.now, runFork, scheduleTimeout: schedule = scheduleTimeout } = deps
  const { baseRetryMs = 500, maxRetryMs = 30_000, teardownRetryBudgetMs = 15_000 } = deps
  const { maxBufferMs = DEFAULT_MAX_BUFFER_MS, maxBufferSize = 1000 } = deps
  const { onBufferExhausted = (summary) => void runFork(logBufferExhausted(summary)) } = deps

  const queue: Array<QueuedChunk> = []
  const sessionNotActive = makeListenerRegistry<string>()
  let activeSessionId: string | null = null
  let consecutiveFailures = 0
  let lastFlushFailure: ApiClientError | null = null

  const ledger = makeTranscriptLedger((summary) => {
    onBufferExhausted({ ...summary, maxBufferSize, maxBufferMs })
    if (summary.finalDropped > 0) runFork(reportFinalsLost(apiClient, summary))
  })

  const gate = makeSessionLivenessGate({
    apiClient,
    runFork,
    now,
    scheduleTimeout: schedule,
    log: (message, context) => void runFork(logWarning(message, context)),
    reportEnd: (report) => void runFork(reportSessionEnd(apiClient, report)),
  })
  gate.onVerifiedEnded((sessionId) => {
    if (sessionId === activeSessionId) sessionNotActive.emit(sessionId)
  })

  const drop = (item: QueuedChunk, cause: LossCause): void => {
    const index = queue.indexOf(item)
    if (index < 0) return
    queue.splice(index, 1)
    if (pump.getInFlightItem() === item) ledger.suspectLoss(cause, item)
    else ledger.recordLoss(cause, item)
  }

  const dropAged = (): void => {
    while (queue[0] !== undefined && queue[0].enqueuedAt <= now() - maxBufferMs) {
      drop(queue[0], "aged")
      consecutiveFailures = 0
    }
  }

  const park = (item: QueuedChunk): void => {
    drop(item, "sessionEnd")
    if (item.sessionId === activeSessionId) ledger.deferReport(item.sessionId)
    else ledger.reportEnded(item.sessionId)
  }

  const onFailure = (item: QueuedChunk, error: ApiClientError): FailureDisposition => {
    const verdict = error.status === 404 ? gate.on404(item.sessionId, error) : "retry"
    if (verdict === "retry") {
      return { disposition: "retry", delayMs: computeBackoffDelay(consecutiveFailures++, baseRetryMs, maxRetryMs) }
    }
    park(item)
    if (verdict === "end") sessionNotActive.emit(item.sessionId)
    return { disposition: "park" }
  }

  const pump = makeDeliveryPump<QueuedChunk, ApiClientError>({
    queue,
    runFork,
    scheduleTimeout: schedule,
    gate: () => activeSessionId !== null,
    beforeDrainStep: dropAged,
    shouldSkip: ({ sessionId }) => (sessionId === activeSessionId ? null : "previous session"),
    onSkip: (item) => ledger.recordLoss("sessionEnd", item),
    // The outcome is recorded here, because the pump doesn't report a post that it has abandoned.
    deliver: (item) =>
      apiClient.postTranscript(item.sessionId, toPostBody(item.chunk, now())).pipe(
        Effect.onExit((exit) => Effect.sync(() => ledger.recordPostEnded(item, Exit.isSuccess(exit), activeSessionId))),
        Effect.result,
      ),
    onSuccess: ({ sessionId }) => {
      consecutiveFailures = 0
      gate.onDeliverySucceeded(sessionId)
    },
    onFailure,
    onDrained: () => {
      consecutiveFailures = 0
      if (activeSessionId !== null) ledger.reportUnlessDeferred(activeSessionId)
    },
    onFlushFailure: (_item, error) => void (lastFlushFailure = error),
    onDefect: (error) => log("transcript relay pump defect; resetting pump and retrying", error),
    defectRetryMs: maxRetryMs,
  })

  const send = (chunk: TranscriptChunk): void => {
    if (activeSessionId === null) return log("transcript relay dropped a chunk with no active session")
    // The queue holds at most one interim text for an utterance, and a newer text replaces it.
    const superseded = queue.findLastIndex(
      (item) => !item.chunk.isFinal && item.chunk.utteranceId === chunk.utteranceId,
    )
    if (superseded >= 0) queue.splice(superseded, 1)
    queue.push({ chunk, enqueuedAt: now(), sessionId: activeSessionId })
    while (queue.length > maxBufferSize) drop(queue.find((item) => !item.chunk.isFinal) ?? queue[0]!, "overflow")
    pump.runPump()
  }

  const switchSession = (sessionId: string | null): void => {
    if (activeSessionId !== null) runFork(logInfo("desktop.transcript.relay.ended", { sessionId: activeSessionId }))
    for (const item of queue.filter((queued) => queued.sessionId !== sessionId)) drop(item, "sessionEnd")
    ledger.reportAllBut(sessionId)
    pump.invalidate()
    gate.reset()
    consecutiveFailures = 0
    activeSessionId = sessionId
    if (sessionId !== null) runFork(logInfo("desktop.transcript.relay.started", { sessionId }))
  }

  const flushPass = Effect.suspend(() => {
    lastFlushFailure = null
    return Effect.map(pump.flush, (): ApiClientError | null => lastFlushFailure)
  })

  const flush = Effect.gen(function* () {
    const sessionId = activeSessionId
    const isStillActive = () => sessionId !== null && sessionId === activeSessionId
    let deadline: number | undefined
    for (let attempts = 1; isStillActive(); attempts++) {
      const failure = yield* flushPass
      if (failure === null || !isStillActive()) return
      deadline ??= now() + teardownRetryBudgetMs
      const delayMs = computeBackoffDelay(attempts - 1, baseRetryMs, maxRetryMs)
      if (now() + delayMs > deadline) {
        const gaveUp = { error: failure.message, sessionId, attempts, chunksLeft: queue.length }
        return yield* logWarning("desktop.transcript.relay.flush_gave_up", gaveUp)
      }
      yield* Effect.sleep(delayMs)
    }
  })

  return {
    send,
    flush,
    setActiveSession: (sessionId) => {
      if (sessionId !== activeSessionId) switchSession(sessionId)
      pump.runPump()
    },
    onSessionNotActive: sessionNotActive.add,
    abandonPosts: ledger.reportPendingAsLost,
    takeDeliveryStats: (sessionId) => {
      const stats = ledger.takeStats(sessionId)
      const queued = queue.filter((item) => item.sessionId === sessionId)
      const finals = queued.filter(({ chunk }) => chunk.isFinal).length
      return {
        ...stats,
        finalsLost: stats.finalsLost + finals,
        partialsLost: stats.partialsLost + queued.length - finals,
      }
    },
  }
}
