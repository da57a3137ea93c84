import { Effect } from "effect"
import type { RecordingHealthReport } from "#contract/capture/recording-health.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskGroup } from "../../common/task-group.ts"
import type { TranscriptRelay } from "../relay/backend-transcript-relay.ts"
import { PARTICIPANT_POSTS_SETTLE_WAIT, type ParticipantEventRelay } from "../relay/participant-event-relay.ts"
import { type RecordingHealthCollector, toRecordingHealthReport } from "../relay/recording-health-collector.ts"
import type { CaptureSdkBindings } from "../sdk/capture-sdk-bindings.ts"
import type { SessionApi } from "./session-api.ts"

interface RecordingHealthSenderDeps {
  readonly sessionApi: Pick<SessionApi, "ownerOf" | "reportRecordingHealth">
  readonly currentUserId: () => string | null
  readonly bindings: Pick<CaptureSdkBindings, "publishTranscriptProgression">
  readonly health: Pick<RecordingHealthCollector, "take">
  readonly transcriptRelay: Pick<TranscriptRelay, "takeDeliveryStats">
  readonly participantEventRelay: Pick<ParticipantEventRelay, "awaitSettled" | "takeStats">
  readonly runFork: RunFork
}

interface DueReport {
  readonly sessionId: string
  readonly owner: string | null
  readonly report: RecordingHealthReport
}

/** Reports to the backend how a recording went and how much of its transcript was lost. */
export const makeRecordingHealthSender = (deps: RecordingHealthSenderDeps) => {
  const { participantEventRelay, sessionApi } = deps
  const posts = makeTaskGroup(deps.runFork)
  /** Reports whose user isn't signed in. They are kept in memory only; after a quit, only the log has them. */
  const waitingForOwner: Array<DueReport> = []

  const post = (due: DueReport): Effect.Effect<unknown> => {
    const { owner, report, sessionId } = due
    if (owner !== deps.currentUserId()) return Effect.sync(() => waitingForOwner.push(due))
    return Effect.catch(sessionApi.reportRecordingHealth(sessionId, report), ({ status }) =>
      logWarning("desktop recording health summary not sent", { sessionId, status: String(status ?? "none") }),
    )
  }

  return {
    /** Takes the counts at once, so that they don't include the next call. */
    send: (sessionId: string): void => {
      deps.bindings.publishTranscriptProgression()
      const totals = deps.health.take(sessionId)
      const delivery = deps.transcriptRelay.takeDeliveryStats(sessionId)
      const owner = sessionApi.ownerOf(sessionId)
      posts.start(
        participantEventRelay.awaitSettled(sessionId, PARTICIPANT_POSTS_SETTLE_WAIT).pipe(
          Effect.map(() => toRecordingHealthReport(totals, delivery, participantEventRelay.takeStats(sessionId))),
          Effect.flatMap((report) => post({ sessionId, owner, report })),
        ),
      )
    },
    /** Must be called whenever a token is announced. */
    wake: (): void => {
      for (const due of waitingForOwner.splice(0)) posts.start(post(due))
    },
    settled: posts.settled,
  }
}
