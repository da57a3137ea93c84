import { type Duration, Effect, Semaphore } from "effect"
import { clipped } from "#contract/common/text.ts"
import type { DesktopParticipantEvent } from "#contract/capture/transcript.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskGroup } from "../../common/task-group.ts"
import type { ParticipantEventPost } from "../../shell/backend/api-bodies.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"

const MAX_ID_LENGTH = 256
const MAX_LABEL_LENGTH = 256
const MAX_EMAIL_LENGTH = 320
const MAX_PLATFORM_LENGTH = 64
const MAX_CONCURRENT_POSTS = 4
const MAX_HELD_PARTICIPANT_EVENTS = 200

export interface ParticipantStats {
  readonly sent: number
  readonly failed: number
}

interface ParticipantEventRelay {
  readonly send: (event: DesktopParticipantEvent) => void
  /** Starts the delivery. Until then, the events wait. */
  readonly deliverTo: (sessionId: string) => void
  /** Must be called when the owner may have signed in again. */
  readonly wake: () => void
  /** Waits for the posts in flight, but no longer than `maxWait`. */
  readonly settled: (maxWait: Duration.Input) => Effect.Effect<void>
  readonly stats: () => ParticipantStats
}

const truncated = (text: string | null, limit: number): string | null => text && clipped(text, limit)

/** Null for an address that is too long: a truncated one could belong to somebody else. */
const fittingEmail = (email: string | null): string | null =>
  email !== null && email.length <= MAX_EMAIL_LENGTH ? email : null

const toParticipantPost = (event: DesktopParticipantEvent): ParticipantEventPost => ({
  kind: event.kind,
  sourceParticipantId: clipped(event.sourceParticipantId, MAX_ID_LENGTH),
  label: truncated(event.label, MAX_LABEL_LENGTH),
  email: fittingEmail(event.email),
  isHost: event.isHost,
  platform: truncated(event.platform, MAX_PLATFORM_LENGTH),
  observedAt: new Date(event.observedAt).toISOString(),
})

/**
 * Reports to the backend who joins and leaves one call. Events wait until there is a session, and while the call's owner
 * is signed out. A failed post is counted but not retried.
 */
export const makeParticipantEventRelay = ({
  apiClient,
  isOwnerHere,
  runFork,
}: {
  readonly apiClient: Pick<ApiClient, "postParticipantEvent" | "reportClientDiagnostic">
  /** Must send the backend's requests as the call's owner. */
  readonly runFork: RunFork
  readonly isOwnerHere: () => boolean
}): ParticipantEventRelay => {
  const postSlots = Semaphore.makeUnsafe(MAX_CONCURRENT_POSTS)
  const posts = makeTaskGroup(runFork)
  const held: Array<DesktopParticipantEvent> = []
  const stats = { sent: 0, failed: 0 }
  let sessionId: string | null = null
  let isOverflowLogged = false

  const noteFailure = Effect.fnUntraced(function* (id: string, kind: string, { status }: ApiClientError) {
    const isFirst = ++stats.failed === 1
    yield* logWarning("desktop.participant_event.post_failed", {
      sessionId: id,
      kind,
      status: String(status ?? "none"),
    })
    if (!isFirst) return
    yield* Effect.ignore(
      apiClient.reportClientDiagnostic({
        source: "participant_events",
        level: "warn",
        code: "participant_event_post_failed",
        context: { sessionId: id, ...(status !== null && { httpStatus: status }) },
      }),
    )
  })

  const post = (id: string, event: DesktopParticipantEvent): void => {
    stats.sent++
    posts.start(
      postSlots
        .withPermit(Effect.suspend(() => apiClient.postParticipantEvent(id, toParticipantPost(event))))
        .pipe(Effect.catch((error) => noteFailure(id, event.kind, error))),
    )
  }

  const sendHeld = (): void => {
    if (sessionId === null || !isOwnerHere()) return
    for (const event of held.splice(0)) post(sessionId, event)
  }

  return {
    send: (event) => {
      if (held.length < MAX_HELD_PARTICIPANT_EVENTS) held.push(event)
      else if (!isOverflowLogged) {
        isOverflowLogged = true
        runFork(logWarning("desktop.participant_event.hold_full", { maxHeld: MAX_HELD_PARTICIPANT_EVENTS }))
      }
      sendHeld()
    },
    deliverTo: (id) => {
      sessionId = id
      sendHeld()
    },
    wake: sendHeld,
    settled: (maxWait) => Effect.asVoid(Effect.timeoutOption(posts.settled, maxWait)),
    stats: () => ({ ...stats }),
  }
}
