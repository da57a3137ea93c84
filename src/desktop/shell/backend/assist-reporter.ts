import { Cause, Effect, Schedule } from "effect"
import { type AssistEventKind, AssistId, type AssistSurface, type AssistType } from "#contract/overlay/assist.ts"
import { uuidV7 } from "../../common/uuid-v7.ts"
import type { ApiClient } from "./api-client.ts"

const DEFAULT_RETRY_DELAY = "5 seconds"

export interface AssistReporterDeps {
  readonly api: Pick<ApiClient, "reportAssistEvent">
  readonly newId?: () => AssistId
  readonly retryDelayMillis?: number | undefined
}

/** Sends the report in the background, so that no offer or recording waits for it. */
type Report = (assistId: AssistId, assistType: AssistType, surface?: AssistSurface) => Effect.Effect<void>

export interface AssistReporter {
  readonly nextAssistId: () => AssistId
  readonly reportAttempted: Report
  readonly reportSucceeded: Report
}

/** Tells the backend when the app offered to record a call, and when that led to a recording that lasted. */
export const makeAssistReporter = (deps: AssistReporterDeps): AssistReporter => {
  const { api, newId = () => AssistId.make(uuidV7()), retryDelayMillis } = deps
  const send =
    (kind: AssistEventKind): Report =>
    (assistId, assistType, surface) =>
      api.reportAssistEvent({ assistId, assistType, kind, ...(surface && { surface }) }).pipe(
        Effect.retry({ times: 1, schedule: Schedule.spaced(retryDelayMillis ?? DEFAULT_RETRY_DELAY) }),
        Effect.catchCause((cause) =>
          Effect.logWarning(`desktop assist event report failed after retry — dropping: ${Cause.pretty(cause)}`).pipe(
            Effect.annotateLogs({ kind, assistType, assistId }),
          ),
        ),
        Effect.forkDetach({ startImmediately: true }),
        Effect.asVoid,
      )
  return { nextAssistId: newId, reportAttempted: send("attempted"), reportSucceeded: send("succeeded") }
}
