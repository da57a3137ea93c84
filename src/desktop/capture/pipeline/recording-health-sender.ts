import { Effect } from "effect"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import type { TranscriptRelay } from "../relay/backend-transcript-relay.ts"
import { PARTICIPANT_POSTS_SETTLE_WAIT, type ParticipantEventRelay } from "../relay/participant-event-relay.ts"
import { type RecordingHealthCollector, toRecordingHealthReport } from "../relay/recording-health-collector.ts"
import type { CaptureSdkBindings } from "../sdk/capture-sdk-bindings.ts"

interface RecordingHealthSenderDeps {
  readonly apiClient: Pick<ApiClient, "reportRecordingHealth">
  readonly bindings: Pick<CaptureSdkBindings, "publishTranscriptProgression">
  readonly health: Pick<RecordingHealthCollector, "take">
  readonly transcriptRelay: Pick<TranscriptRelay, "takeDeliveryStats">
  readonly participantEventRelay: Pick<ParticipantEventRelay, "awaitSettled" | "takeStats">
  readonly runFork: RunFork
}

/** Tells the backend how a recording went. The counts are taken at once, so that the next call cannot mix into them. */
export const makeRecordingHealthSender =
  ({ apiClient, bindings, health, participantEventRelay, runFork, transcriptRelay }: RecordingHealthSenderDeps) =>
  (sessionId: string): void => {
    bindings.publishTranscriptProgression()
    const totals = health.take(sessionId)
    const delivery = transcriptRelay.takeDeliveryStats(sessionId)
    runFork(
      participantEventRelay.awaitSettled(sessionId, PARTICIPANT_POSTS_SETTLE_WAIT).pipe(
        Effect.map(() => toRecordingHealthReport(totals, delivery, participantEventRelay.takeStats(sessionId))),
        Effect.flatMap((report) => apiClient.reportRecordingHealth(sessionId, report)),
        Effect.catch(({ status }) =>
          logWarning("desktop recording health summary not sent", { sessionId, status: String(status ?? "none") }),
        ),
      ),
    )
  }
