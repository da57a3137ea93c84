import { Deferred, Effect } from "effect"
import type { DesktopParticipantEvent, TranscriptChunk } from "#contract/capture/transcript.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { DesktopSessionResponse } from "../../shell/backend/api-answers.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { sendingAs } from "../../shell/backend/record-owner.ts"
import { makeBackendTranscriptRelay, type TranscriptRelayDeps } from "./backend-transcript-relay.ts"
import { makeCallAudience } from "./call-audience.ts"
import { makeParticipantEventRelay, type ParticipantStats } from "./participant-event-relay.ts"
import type { DeliveryStats } from "./transcript-ledger.ts"

const PARTICIPANT_POSTS_SETTLE_WAIT = "5 seconds"
/** At the session-end outbox's intervals, these attempts take about two minutes. */
const MAX_FRUITLESS_ATTEMPTS = 8

export interface CallRecordDeps extends Pick<
  TranscriptRelayDeps,
  "log" | "monotonicNowMs" | "now" | "scheduleTimeout"
> {
  readonly apiClient: Pick<
    ApiClient,
    "getDesktopSession" | "postParticipantEvent" | "postTranscript" | "reportClientDiagnostic"
  >
  readonly currentUserId: () => string | null
  readonly runFork: RunFork
  readonly onSessionNotActive: (sessionId: string) => void
  readonly onClose: (record: CallRecord) => void
}

/**
 * - "saved": the backend has the transcript, or is getting it
 * - "waiting": some of it can't be sent now
 * - "nothing": nothing was said, or the backend has refused it
 */
export type RecordState = "nothing" | "saved" | "waiting"

export interface ClosedRecord {
  /** Null if the call never got a session. */
  readonly sessionId: string | null
  readonly delivery: DeliveryStats
  readonly participants: ParticipantStats
}

/**
 * What one call has to tell the backend: its transcript and its participants. It exists from the first moment of the
 * recording, before there is a session to send it to, and until all is sent or given up, which may be long after the
 * call. It is kept in memory only, because a conversation must not be written to disk.
 */
export interface CallRecord {
  /** The user who recorded the call. Nothing of it is ever sent as another. */
  readonly owner: string | null
  readonly isOwnerHere: () => boolean
  readonly addLine: (chunk: TranscriptChunk) => void
  readonly addParticipant: (event: DesktopParticipantEvent) => void
  /** Whether those whom the user meets have joined, so that they see what is written in the call's chat. */
  readonly isAudienceComplete: () => boolean
  /** Marks the call as over. What is left of it is still sent. */
  readonly finish: () => void
  readonly isOver: () => boolean
  readonly hasUnsent: () => boolean
  /** Null until there is one. */
  readonly session: () => DesktopSessionResponse | null
  readonly deliverTo: (session: DesktopSessionResponse) => void
  readonly wake: () => void
  readonly state: () => RecordState
  /** Sends what is left of a call that is over. Fails while its session shouldn't be ended yet. */
  readonly sendRest: Effect.Effect<void, ApiClientError>
  /** Gives up what is left. */
  readonly close: () => void
  readonly closed: Effect.Effect<ClosedRecord>
}

export const makeCallRecord = (deps: CallRecordDeps, owner: string | null): CallRecord => {
  const { apiClient, currentUserId } = deps
  const isOwnerHere = () => owner === currentUserId()
  const runFork: RunFork = (task) => deps.runFork(sendingAs(owner, task))
  const transcript = makeBackendTranscriptRelay({ ...deps, runFork, isOwnerHere })
  const participants = makeParticipantEventRelay({ apiClient, runFork, isOwnerHere })
  const audience = makeCallAudience(deps.monotonicNowMs)
  const closed = Deferred.makeUnsafe<ClosedRecord>()
  let session: DesktopSessionResponse | null = null
  let isOver = false
  let isClosed = false
  let fruitlessAttempts = 0

  const isAnyDelivered = (): boolean => {
    const { finalsDelivered, partialsDelivered } = transcript.stats()
    return finalsDelivered + partialsDelivered > 0
  }

  const sendWaiting = Effect.gen(function* () {
    const waitingBefore = transcript.waiting()
    yield* sendingAs(owner, transcript.flush)
    const waiting = transcript.waiting()
    fruitlessAttempts = waiting === 0 || waiting < waitingBefore ? 0 : fruitlessAttempts + 1
  })

  const record: CallRecord = {
    owner,
    isOwnerHere,
    addLine: (chunk) => {
      audience.noteLine(chunk)
      if (!isClosed) transcript.send(chunk)
    },
    addParticipant: (event) => {
      audience.noteParticipant(event)
      if (!isClosed) participants.send(event)
    },
    isAudienceComplete: audience.isComplete,
    finish: () => void (isOver = true),
    isOver: () => isOver,
    hasUnsent: () => transcript.waiting() > 0,
    session: () => session,
    deliverTo: (created) => {
      session = created
      // Participants first, so that the backend knows who is speaking.
      participants.deliverTo(created.sessionId)
      transcript.deliverTo(created.sessionId)
    },
    wake: () => {
      participants.wake()
      transcript.wake()
    },
    state: () => {
      if (transcript.waiting() === 0) return isAnyDelivered() ? "saved" : "nothing"
      return session === null || transcript.isFailing() || !isOwnerHere() ? "waiting" : "saved"
    },
    sendRest: Effect.gen(function* () {
      yield* sendWaiting
      if (fruitlessAttempts >= MAX_FRUITLESS_ATTEMPTS && session !== null) {
        // In an outage without responses, the backend may have come back during the attempt, and would accept the end.
        yield* sendingAs(owner, apiClient.getDesktopSession(session.sessionId)).pipe(
          Effect.catchIf(
            ({ status }) => status !== null,
            () => Effect.void,
          ),
        )
        yield* sendWaiting
      }
      const waiting = transcript.waiting()
      if (waiting === 0) return
      if (fruitlessAttempts < MAX_FRUITLESS_ATTEMPTS) {
        return yield* new ApiClientError({ message: `${waiting} transcript lines are still unsent` })
      }
      // In an outage the backend refuses the session's end too, and the lines are tried again before the next attempt.
      yield* logWarning("desktop.transcript.relay.flush_gave_up", {
        sessionId: session?.sessionId,
        chunksLeft: waiting,
      })
    }),
    close: () => {
      if (isClosed) return
      isClosed = true
      isOver = true
      deps.onClose(record)
      transcript.close()
      const delivery = transcript.stats()
      deps.runFork(
        participants.settled(PARTICIPANT_POSTS_SETTLE_WAIT).pipe(
          Effect.andThen(() =>
            Deferred.succeed(closed, {
              sessionId: session && session.sessionId,
              delivery,
              participants: participants.stats(),
            }),
          ),
        ),
      )
    },
    closed: Deferred.await(closed),
  }
  return record
}
