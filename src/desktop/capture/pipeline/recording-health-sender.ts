import { Effect } from "effect"
import type { RecordingHealthReport } from "#contract/capture/recording-health.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskGroup } from "../../common/task-group.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { sendingAs } from "../../shell/backend/record-owner.ts"
import type { CallRecord } from "../relay/call-record.ts"
import { type RecordingHealthCollector, toRecordingHealthReport } from "../relay/recording-health-collector.ts"
import type { CaptureSdkBindings } from "../sdk/capture-sdk-bindings.ts"

interface RecordingHealthSenderDeps {
  readonly apiClient: Pick<ApiClient, "reportRecordingHealth">
  readonly bindings: Pick<CaptureSdkBindings, "publishTranscriptProgression">
  readonly health: Pick<RecordingHealthCollector, "take">
  readonly runFork: RunFork
}

/** Reports to the backend how a recording went and how much of its transcript was lost. */
export const makeRecordingHealthSender = ({ apiClient, bindings, health, runFork }: RecordingHealthSenderDeps) => {
  const posts = makeTaskGroup(runFork)

  const post = (owner: string | null, sessionId: string, report: RecordingHealthReport) =>
    sendingAs(owner, apiClient.reportRecordingHealth(sessionId, report)).pipe(
      Effect.catch(({ status }) =>
        logWarning("desktop recording health summary not sent", { sessionId, status: String(status ?? "none") }),
      ),
    )

  return {
    /** Takes the capture's figures at once, and sends them with those of the delivery when that has ended. */
    sendAfterDelivery: ({ closed, owner }: CallRecord): void => {
      bindings.publishTranscriptProgression()
      const totals = health.take()
      runFork(
        Effect.map(closed, ({ delivery, participants, sessionId }) => {
          if (sessionId === null) return
          posts.start(post(owner, sessionId, toRecordingHealthReport(totals, delivery, participants)))
        }),
      )
    },
    settled: posts.settled,
  }
}
