import { Effect } from "effect"
import type { ClientDiagnostic } from "#contract/backend/client-diagnostic.ts"
import type { ZoomTitleReadOutcome } from "#contract/meetings/zoom-identity.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import type { CaptureStartFailureReport, UnidentifiedReason } from "../orchestrator/collaborators.ts"
import type { UnreadFailures } from "../zoom/zoom-identity-read.ts"

/** Reports failures on this machine to the backend. Nothing waits for a report, and a failed one is ignored. */
export const makeCallDiagnostics = (apiClient: Pick<ApiClient, "reportClientDiagnostic">, runFork: RunFork) => {
  const report = (
    source: ClientDiagnostic["source"],
    code: ClientDiagnostic["code"],
    context: ClientDiagnostic["context"] = {},
  ): void => void runFork(Effect.ignore(apiClient.reportClientDiagnostic({ source, level: "warn", code, context })))

  return {
    /** "undetermined" is the backend's own answer, so there is nothing to report to it. */
    reportUnidentifiedCall: (reason: UnidentifiedReason): void => {
      if (reason !== "undetermined") report("call_identification", `call_identification_${reason}`)
    },
    reportUnread: ({ linkFailure, topicFailure }: UnreadFailures): void =>
      report("call_identification", "zoom_identity_unread", {
        ...(linkFailure !== null && { linkFailure }),
        ...(topicFailure !== null && { topicFailure }),
      }),
    reportUnsentZoomTitleRead: (outcome: ZoomTitleReadOutcome): void => {
      if (outcome !== "ok") report("call_identification", `zoom_title_read_${outcome}`)
    },
    reportCaptureStartFailure: (failure: CaptureStartFailureReport): void => {
      const { attempt, msSincePreviousRecordingEnded, reason, windowIdSource } = failure
      report("capture_start", `capture_start_${reason}`, {
        ...(windowIdSource !== null && { windowIdSource }),
        ...(msSincePreviousRecordingEnded !== null && { msSincePreviousRecordingEnded }),
        attempt,
      })
    },
  }
}
