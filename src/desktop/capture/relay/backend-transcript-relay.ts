import { Effect, Exit } from "effect"
import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import { logError, logInfo, logWarning, NONE, type WarningLogger } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { type Schedule, scheduleTimeout } from "../../common/timers.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { computeBackoffDelay } from "../../shell/backend/backoff-delay.ts"
import { type FailureDisposition, makeDeliveryPump } from "../../shell/backend/delivery-pump.ts"
import { makeSessionLivenessGate, type SessionEndReport } from "./session-liveness-gate.ts"
import { type DeliveryStats, type LossSummary, makeTranscriptLedger } from "./transcript-ledger.ts"
import { toPostBody } from "./transcript-post-body.ts"

const BASE_RETRY_MS = 500
const MAX_RETRY_MS = 30_000
/** The backend would refuse the same line again. */
const LINE_REFUSED: ReadonlySet<number | null> = new Set([400, 413, 422])

export interface TranscriptRelayDeps {
  readonly apiClient: Pick<ApiClient, "getDesktopSession" | "postTranscript" | "reportClientDiagnostic">
  /** Must send the backend's requests as the call's owner. */
  readonly runFork: RunFork
  readonly log: WarningLogger
  /** While false, the lines wait. */
  readonly isOwnerHere?: () => boolean
  readonly onSessionNotActive?: (sessionId: string) => void
  readonly now?: () => number
  readonly monotonicNowMs?: () => number
  readonly scheduleTimeout?: Schedule
  readonly maxBufferSize?: number
}

interface TranscriptRelay {
  readonly send: (chunk: TranscriptChunk) => void
  /** Starts the delivery. Until then, the lines wait. */
  readonly deliverTo: (sessionId: string) => void
  /** Must be called when the owner may have signed in again. */
  readonly wake: () => void
  /** Sends the waiting lines until one fails. */
  readonly flush: Effect.Effect<void>
  readonly waiting: () => number
  /** Whether the last attempt to send a line failed. */
  readonly isFailing: () => boolean
  readonly stats: () => DeliveryStats
  /** Gives up the lines that still wait, also one whose post is still unanswered. They count as lost. */
  readonly close: () => void
}

const reportLosses = Effect.fnUntraced(function* (
  apiClient: TranscriptRelayDeps["apiClient"],
  sessionId: string | null,
  losses: LossSummary,
) {
  const isFinalLost = losses.finalDropped > 0
  yield* (isFinalLost ? logError : logWarning)("desktop.transcript.buffer.exhausted", {
    sessionId: sessionId ?? NONE,
    ...losses,
  })
  if (!isFinalLost || sessionId === null) return
  const { finalRefusedDropped: _refused, ...counts } = losses
  const context = { sessionId, ...counts }
  yield* Effect.catch(
    apiClient.reportClientDiagnostic({
      source: "transcript_relay",
      level: "warn",
      code: "transcript_finals_lost",
      context,
    }),
    ({ message }) => logWarning("desktop.transcript.finals_lost.unsent", { error: message, ...context }),
  )
})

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
 * Sends one call's transcript to the backend, one line at a time and in order. Lines wait in a bounded queue until there
 * is a session, during an outage, and while the call's owner is signed out. Those that get lost are counted.
 */
export const makeBackendTranscriptRelay = (deps: TranscriptRelayDeps): TranscriptRelay => {
  const { apiClient, isOwnerHere = () => true, maxBufferSize = 1000, now = Date.now, runFork } = deps
  const { monotonicNowMs = () => performance.now(), scheduleTimeout: schedule = scheduleTimeout } = deps

  const queue: Array<TranscriptChunk> = []
  const ledger = makeTranscriptLedger()
  let sessionId: string | null = null
  let isSessionOver = false
  let consecutiveFailures = 0

  const reportLossesNow = (): void => {
    const losses = ledger.takeLosses()
    if (losses !== null) runFork(reportLosses(apiClient, sessionId, losses))
  }

  const noteSessionOver = (id: string): void => {
    isSessionOver = true
    deps.onSessionNotActive?.(id)
  }

  const gate = makeSessionLivenessGate({
    apiClient,
    runFork,
    now: monotonicNowMs,
    scheduleTimeout: schedule,
    log: (message, context) => void runFork(logWarning(message, context)),
    reportEnd: (report) => void runFork(reportSessionEnd(apiClient, report)),
  })
  gate.onVerifiedEnded(noteSessionOver)

  const onFailure = (id: string, chunk: TranscriptChunk, error: ApiClientError): FailureDisposition => {
    if (LINE_REFUSED.has(error.status)) {
      ledger.recordLoss(chunk, "refused")
      return { disposition: "park" }
    }
    const verdict = error.status === 404 ? gate.on404(id, error) : "retry"
    if (verdict === "retry") {
      return { disposition: "retry", delayMs: computeBackoffDelay(consecutiveFailures++, BASE_RETRY_MS, MAX_RETRY_MS) }
    }
    ledger.recordLoss(chunk, "sessionEnd")
    if (verdict === "end") noteSessionOver(id)
    return { disposition: "park" }
  }

  const pumpFor = (id: string) =>
    makeDeliveryPump<TranscriptChunk, ApiClientError>({
      queue,
      runFork,
      scheduleTimeout: schedule,
      shouldDefer: () => !isOwnerHere(),
      shouldSkip: () => (isSessionOver ? "session over" : null),
      onSkip: (chunk) => ledger.recordLoss(chunk, "sessionEnd"),
      deliver: (chunk) =>
        apiClient.postTranscript(id, toPostBody(chunk, now())).pipe(
          Effect.onExit((exit) => Effect.sync(() => ledger.recordPost(chunk, Exit.isSuccess(exit)))),
          Effect.result,
        ),
      onSuccess: () => {
        consecutiveFailures = 0
        gate.onDeliverySucceeded(id)
      },
      onFailure: (chunk, error) => onFailure(id, chunk, error),
      // After the end of the session, more may be lost until the recording stops. One report includes it all.
      onDrained: () => isSessionOver || reportLossesNow(),
      onFlushFailure: () => {},
      onDefect: (error) => deps.log("transcript relay pump defect; resetting pump and retrying", error),
      defectRetryMs: MAX_RETRY_MS,
    })
  let pump: ReturnType<typeof pumpFor> | null = null

  const makeRoom = (): void => {
    const inFlight = pump?.getInFlightItem()
    const dropped =
      queue.find((chunk) => !chunk.isFinal && chunk !== inFlight) ?? queue.find((chunk) => chunk !== inFlight)!
    queue.splice(queue.indexOf(dropped), 1)
    ledger.recordLoss(dropped, "overflow")
  }

  return {
    send: (chunk) => {
      // The queue holds at most one interim text for an utterance, and a newer text replaces it.
      const superseded = queue.findLastIndex((item) => !item.isFinal && item.utteranceId === chunk.utteranceId)
      if (superseded >= 0) queue.splice(superseded, 1)
      queue.push(chunk)
      if (queue.length > maxBufferSize) makeRoom()
      pump?.runPump()
    },
    deliverTo: (id) => {
      sessionId = id
      pump = pumpFor(id)
      runFork(logInfo("desktop.transcript.relay.started", { sessionId }))
      pump.runPump()
    },
    wake: () => pump?.runPump(),
    flush: Effect.suspend(() => pump?.flush ?? Effect.void),
    waiting: () => queue.length,
    isFailing: () => consecutiveFailures > 0,
    stats: ledger.stats,
    close: () => {
      pump?.invalidate()
      gate.reset()
      for (const chunk of queue.splice(0)) ledger.recordLoss(chunk, "sessionEnd")
      reportLossesNow()
      if (sessionId !== null) runFork(logInfo("desktop.transcript.relay.ended", { sessionId }))
    },
  }
}
