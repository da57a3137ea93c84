import { Cause, Effect, Schedule } from "effect"
import type {
  ClientDiagnosticContext,
  DiagnosticCode,
  DiagnosticLevel,
  DiagnosticSource,
} from "#contract/backend/client-diagnostic.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { ApiClient } from "../backend/api-client.ts"

const DEFAULT_RETRY_DELAY = "5 seconds"

export interface DiagnosticsReporter {
  /** Returns immediately; the report is sent in the background. */
  readonly report: (
    source: DiagnosticSource,
    level: DiagnosticLevel,
    code: DiagnosticCode,
    context: ClientDiagnosticContext,
  ) => void
}

export const makeDiagnosticsReporter = (deps: {
  readonly api: Pick<ApiClient, "reportClientDiagnostic">
  readonly runFork: RunFork
}): DiagnosticsReporter => ({
  report: (source, level, code, context) => {
    const diagnostic = { source, level, code, context }
    const sending = deps.api.reportClientDiagnostic(diagnostic).pipe(
      Effect.retry({ times: 1, schedule: Schedule.spaced(DEFAULT_RETRY_DELAY) }),
      Effect.catchCause((cause) =>
        Effect.logWarning("desktop client diagnostic report failed after retry — dropping").pipe(
          Effect.annotateLogs({ ...diagnostic, cause: Cause.pretty(cause) }),
        ),
      ),
    )
    deps.runFork(sending)
  },
})
