/*
 * Tells the sender of transcript posts whether a 404 ends the session, is to be retried, or
 * concerns a session already settled. An untagged 404 opens a grace period, during which the
 * session's status is read from the backend at spaced intervals. A delivered post or an active
 * status closes that period, while a tagged 404, an inactive status or the period's expiry ends
 * the session. The state covers one session at a time, and late timers and reads drop out by
 * comparing their own grace object with the current one.
 */
import { Effect, Result } from "effect"
import { RECORDING_SESSION_NOT_FOUND_TAG } from "#contract/backend/backend-errors.ts"
import { RECORDING_SESSION_ACTIVE_STATUS, type RecordingSessionStatus } from "#contract/capture/recording-session.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { type Schedule, scheduleTimeout } from "../../common/timers.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"

export interface SessionEndReport {
  readonly sessionId: string
  /** The backend's response to a post, the end of the grace period, or a status read. */
  readonly reason: "receipt" | "grace" | "verified"
  /**
   * Null if no grace period was open at the end, as when the very first 404 carries the backend's
   * tag.
   */
  readonly elapsedMs: number | null
  /**
   * Counts the status reads started for the session, not the posts. It carries over from one grace
   * period to the next.
   */
  readonly attemptCount: number
}

export interface SessionLivenessGateDeps {
  readonly apiClient: Pick<ApiClient, "getDesktopSession">
  readonly runFork: RunFork
  readonly log: (message: string, context: Readonly<Record<string, unknown>>) => void
  readonly now?: () => number
  readonly scheduleTimeout?: Schedule
  readonly graceWindowMs?: number
  readonly verifyMinSpacingMs?: number
  /**
   * Runs before the gate marks the session as ended and before the `onVerifiedEnded` listeners.
   */
  readonly reportEnd?: (report: SessionEndReport) => void
}

export interface SessionLivenessGate {
  /** Returns "end" once for a session, and "settled" from then on. */
  readonly on404: (sessionId: string, error: Pick<ApiClientError, "errorTag">) => "end" | "settled" | "retry"
  readonly onDeliverySucceeded: (sessionId: string) => void
  /**
   * Forgets an ended session too, so a later 404 for the same id is judged afresh. The result of a
   * read still in flight is then ignored.
   */
  readonly reset: () => void
  /**
   * Announces the ends found by a status read. The other ends are known only from the return value
   * of `on404`.
   */
  readonly onVerifiedEnded: (listener: (sessionId: string) => void) => Unsubscribe
}

/** The grace period after an ambiguous 404. Timers and reads compare it by identity to see if theirs is over. */
interface Grace {
  readonly firstAmbiguousAt: number
}

interface Judged {
  readonly sessionId: string
  isEnded: boolean
  inertLogged: boolean
  grace: Grace | null
  lastVerifyAt: number | null
  attemptCount: number
}

const startJudging = (sessionId: string): Judged => ({
  sessionId,
  isEnded: false,
  inertLogged: false,
  grace: null,
  lastVerifyAt: null,
  attemptCount: 0,
})

/**
 * Decides what a 404 response to a transcript post means. With the backend's own error tag, the session is over.
 * Without it, the response may come from a proxy or a deployment in progress, and ending the recording would lose the
 * rest of the call.
 */
export const makeSessionLivenessGate = (deps: SessionLivenessGateDeps): SessionLivenessGate => {
  const { graceWindowMs = 45_000, now = Date.now, scheduleTimeout: schedule = scheduleTimeout } = deps
  const { verifyMinSpacingMs = 5000 } = deps
  const verifiedEnded = makeListenerRegistry<string>()
  let current: Judged | null = null
  // Not part of `Judged`, so a read begun for an earlier session also holds back the reads of the
  // next one until it finishes.
  let verifyInFlight = false

  const log = (message: string, sessionId: string, context: object = {}) =>
    deps.log(`session-liveness: ${message}`, { sessionId, ...context })

  const end = ({ attemptCount, grace, sessionId }: Judged, reason: SessionEndReport["reason"]): "end" => {
    deps.reportEnd?.({ sessionId, reason, elapsedMs: grace && now() - grace.firstAmbiguousAt, attemptCount })
    // The fresh object has no grace, which makes pending timers and reads of the ended session do
    // nothing.
    current = { ...startJudging(sessionId), isEnded: true }
    return "end"
  }

  const applyStatus = (judged: Judged, read: Result.Result<{ status: RecordingSessionStatus }, ApiClientError>) => {
    const { attemptCount, sessionId } = judged
    if (Result.isFailure(read)) {
      const { errorTag: tag, status: httpStatus } = read.failure
      // Any other failure proves nothing about the session, so the grace period keeps running.
      if (tag !== RECORDING_SESSION_NOT_FOUND_TAG) {
        return log("verify inconclusive — no-op", sessionId, { attemptCount, httpStatus, tag })
      }
      log("verify returned domain not-found — verified ended", sessionId, { attemptCount })
    } else if (read.success.status === RECORDING_SESSION_ACTIVE_STATUS) {
      // The next untagged 404 gets a whole new window, but `lastVerifyAt` stays, so the spacing
      // between reads still holds.
      judged.grace = null
      return log("verify reported active — proof of life, grace reset", sessionId, { attemptCount })
    } else {
      log("verify reported inactive status — verified ended", sessionId, { attemptCount, status: read.success.status })
    }
    // Settles the session before the listeners run, so a 404 they cause gets "settled" and not a
    // second "end".
    end(judged, "verified")
    verifiedEnded.emit(sessionId)
  }

  const verify = (judged: Judged, grace: Grace): void => {
    // Set before the fork, because a read that completes synchronously clears the flag before
    // `runFork` returns.
    verifyInFlight = true
    judged.lastVerifyAt = now()
    judged.attemptCount++
    deps.runFork(
      Effect.result(deps.apiClient.getDesktopSession(judged.sessionId)).pipe(
        Effect.ensuring(Effect.sync(() => (verifyInFlight = false))),
        Effect.map((read) => (current?.grace === grace ? applyStatus(judged, read) : undefined)),
      ),
    )
  }

  /** Checks the session at the end of the grace period, in case nothing more is posted that could get a 404. */
  const armDeadline = (judged: Judged, grace: Grace, delayMs: number): void =>
    void schedule(() => {
      if (current?.grace !== grace) return
      // A timer may fire slightly early according to the system clock.
      const remainingMs = grace.firstAmbiguousAt + graceWindowMs - now()
      // With the default window, a timer that fires at 44,998 ms is armed again for the remaining
      // 2 ms.
      if (remainingMs > 0) return armDeadline(judged, grace, remainingMs)
      log("grace deadline reached for quiescent session — verifying", judged.sessionId)
      if (!verifyInFlight) return verify(judged, grace)
      log("deadline verify skipped — verify in flight, re-arming", judged.sessionId)
      armDeadline(judged, grace, verifyMinSpacingMs)
    }, delayMs)

  const doubt = (judged: Judged): "end" | "retry" => {
    // Later 404s share the window and the timer of the first, so steady retries cannot postpone
    // the deadline.
    if (judged.grace === null) {
      judged.grace = { firstAmbiguousAt: now() }
      armDeadline(judged, judged.grace, graceWindowMs)
    }
    const { attemptCount, grace, lastVerifyAt, sessionId } = judged
    const elapsedMs = now() - grace.firstAmbiguousAt
    // By default, a 404 at 0 ms starts a read, one at 3,000 ms is just retried, and one at 45,000
    // ms ends the session even if a read is still in flight.
    if (elapsedMs >= graceWindowMs) {
      log("unverified 404s exceeded grace — end", sessionId, { elapsedMs, attemptCount })
      return end(judged, "grace")
    }
    log("untagged 404 within grace — verifying, retry", sessionId, { elapsedMs })
    if (!verifyInFlight && (lastVerifyAt === null || now() - lastVerifyAt >= verifyMinSpacingMs)) verify(judged, grace)
    return "retry"
  }

  return {
    on404: (sessionId, { errorTag }) => {
      if (current?.sessionId !== sessionId) current = startJudging(sessionId)
      if (current.isEnded) {
        // Logged once per ended session, since queued posts may bring many more 404s.
        if (!current.inertLogged) log("404s for an already-settled session — inert", sessionId)
        current.inertLogged = true
        return "settled"
      }
      if (errorTag !== RECORDING_SESSION_NOT_FOUND_TAG) return doubt(current)
      log("authoritative domain not-found — end", sessionId)
      return end(current, "receipt")
    },
    onDeliverySucceeded: (sessionId) => {
      if (current?.sessionId !== sessionId || current.grace === null) return
      // The timer isn't cancelled. It finds another grace, or none, when it fires.
      current.grace = null
      log("delivery succeeded — grace reset", sessionId)
    },
    reset: () => void (current = null),
    onVerifiedEnded: verifiedEnded.add,
  }
}
