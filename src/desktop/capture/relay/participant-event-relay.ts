import { Deferred, type Duration, Effect, Semaphore } from "effect"
import { clipped } from "#contract/common/text.ts"
import type { DesktopParticipantEvent } from "#contract/capture/transcript.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { ParticipantEventPost } from "../../shell/backend/api-bodies.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { putBounded, takeEntry } from "./bounded-map.ts"

const MAX_LABEL_LENGTH = 256
const MAX_EMAIL_LENGTH = 320
const MAX_PLATFORM_LENGTH = 64
const MAX_CONCURRENT_POSTS = 4
const MAX_TRACKED_PARTICIPANT_SESSIONS = 20
export const PARTICIPANT_POSTS_SETTLE_WAIT = "5 seconds"

export interface ParticipantStats {
  readonly sent: number
  readonly failed: number
}

export interface ParticipantEventRelay {
  readonly send: (sessionId: string, event: DesktopParticipantEvent) => void
  /** Waits until no post of the session is in flight, but no longer than `maxWait`. */
  readonly awaitSettled: (sessionId: string, maxWait: Duration.Input) => Effect.Effect<void>
  readonly takeStats: (sessionId: string) => ParticipantStats
}

const truncated = (text: string | null, limit: number): string | null => text && clipped(text, limit)

/** Null for an address that is too long: a truncated one could belong to somebody else. */
const fittingEmail = (email: string | null): string | null =>
  email !== null && email.length <= MAX_EMAIL_LENGTH ? email : null

const toParticipantPost = (event: DesktopParticipantEvent): ParticipantEventPost => ({
  kind: event.kind,
  sourceParticipantId: event.sourceParticipantId,
  label: truncated(event.label, MAX_LABEL_LENGTH),
  email: fittingEmail(event.email),
  isHost: event.isHost,
  platform: truncated(event.platform, MAX_PLATFORM_LENGTH),
  observedAt: new Date(event.observedAt).toISOString(),
})

/** Reports to the backend who joins and leaves a call. A failed post is counted but not retried. */
export const makeParticipantEventRelay = ({
  apiClient,
  runFork,
}: {
  readonly apiClient: Pick<ApiClient, "postParticipantEvent" | "reportClientDiagnostic">
  readonly runFork: RunFork
}): ParticipantEventRelay => {
  const postSlots = Semaphore.makeUnsafe(MAX_CONCURRENT_POSTS)
  const stats = new Map<string, { sent: number; failed: number }>()
  const inFlight = new Map<string, { count: number; readonly settled: Deferred.Deferred<void> }>()
  let lastReportedSessionId: string | null = null

  const noteFailure = Effect.fnUntraced(function* (sessionId: string, kind: string, { status }: ApiClientError) {
    const counts = stats.get(sessionId)
    if (counts !== undefined) counts.failed++
    yield* logWarning("desktop.participant_event.post_failed", { sessionId, kind, status: String(status ?? "none") })
    if (lastReportedSessionId === sessionId) return
    lastReportedSessionId = sessionId
    yield* Effect.ignore(
      apiClient.reportClientDiagnostic({
        source: "participant_events",
        level: "warn",
        code: "participant_event_post_failed",
        context: { sessionId, ...(status !== null && { httpStatus: status }) },
      }),
    )
  })

  /** Returns the effect that marks the post as settled. */
  const markInFlight = (sessionId: string): Effect.Effect<void> => {
    const posts = inFlight.get(sessionId) ?? { count: 0, settled: Deferred.makeUnsafe<void>() }
    inFlight.set(sessionId, posts)
    posts.count++
    return Effect.sync(() => {
      if (--posts.count > 0) return
      inFlight.delete(sessionId)
      Deferred.doneUnsafe(posts.settled, Effect.void)
    })
  }

  return {
    send: (sessionId, event) => {
      const counts =
        stats.get(sessionId) ?? putBounded(stats, sessionId, { sent: 0, failed: 0 }, MAX_TRACKED_PARTICIPANT_SESSIONS)
      counts.sent++
      const markSettled = markInFlight(sessionId)
      runFork(
        postSlots
          .withPermit(Effect.suspend(() => apiClient.postParticipantEvent(sessionId, toParticipantPost(event))))
          .pipe(
            Effect.catch((error) => noteFailure(sessionId, event.kind, error)),
            Effect.ensuring(markSettled),
          ),
      )
    },
    awaitSettled: (sessionId, maxWait) =>
      Effect.suspend(() => {
        const posts = inFlight.get(sessionId)
        return posts ? Effect.asVoid(Effect.timeoutOption(Deferred.await(posts.settled), maxWait)) : Effect.void
      }),
    takeStats: (sessionId) => takeEntry(stats, sessionId) ?? { sent: 0, failed: 0 },
  }
}
