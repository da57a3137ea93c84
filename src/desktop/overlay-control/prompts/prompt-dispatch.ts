import { Effect } from "effect"
import type { PromptDispatchPayload, PromptKind, PromptResultPayload } from "#contract/overlay/quick-prompt.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { Cancel, Schedule } from "../../common/timers.ts"
import { uuidV7 } from "../../common/uuid-v7.ts"

const PROMPT_RESULT_TIMEOUT_MS = 90_000

type PromptTarget = Pick<PromptDispatchPayload, "sessionId" | "threadId">

export interface PromptDispatch {
  readonly dispatch: (prompt: PromptKind, target: PromptTarget) => "refused" | "dispatched"
  /** Sends a prompt about the call that is being recorded. */
  readonly dispatchActive: (prompt: PromptKind) => "refused" | "no-active-call" | "dispatched"
  /** A "superseded" result must not be shown: its request has timed out, or the user waits for a newer one. */
  readonly settle: (result: Pick<PromptResultPayload, "requestId">) => "settled" | "superseded" | "unknown"
  readonly inFlight: () => PromptKind | null
}

export interface PromptDispatchDeps {
  readonly send: (payload: PromptDispatchPayload) => void
  readonly resolveTarget: () => PromptTarget | null
  readonly presentation: () => PromptDispatchPayload["presentation"]
  readonly onInFlightChanged: (prompt: PromptKind | null) => void
  readonly onFailed: (prompt: PromptKind) => void
  readonly scheduleTimeout: Schedule
  readonly runFork: RunFork
  readonly newRequestId?: () => string
}

interface PromptRequest {
  readonly prompt: PromptKind
  readonly requestId: string
  readonly cancelTimer: Cancel
}

/** Sends quick prompts to the web app, which answers them. One request runs at a time, with a timeout. */
export const makePromptDispatch = (deps: PromptDispatchDeps): PromptDispatch => {
  const { newRequestId = uuidV7, runFork } = deps
  let request: PromptRequest | null = null
  let lastTimedOutId: string | null = null

  const warn = (text: string, annotations: Record<string, unknown>) =>
    runFork(Effect.logWarning(text).pipe(Effect.annotateLogs(annotations)))

  const setRequest = (next: PromptRequest | null): void => {
    request?.cancelTimer()
    request = next
    deps.onInFlightChanged(next?.prompt ?? null)
  }

  const refuse = (prompt: PromptKind, pending: PromptRequest): "refused" => {
    warn("Quick prompt refused: a request is already in flight", { prompt, inFlight: pending.prompt })
    return "refused"
  }

  const timeOut = (prompt: PromptKind, requestId: string): void => {
    warn("Quick prompt timed out waiting for a result", { prompt, requestId })
    setRequest(null)
    lastTimedOutId = requestId
    deps.onFailed(prompt)
  }

  const dispatch: PromptDispatch["dispatch"] = (prompt, { sessionId, threadId }) => {
    if (request) return refuse(prompt, request)
    const requestId = newRequestId()
    const cancelTimer = deps.scheduleTimeout(() => timeOut(prompt, requestId), PROMPT_RESULT_TIMEOUT_MS)
    setRequest({ prompt, requestId, cancelTimer })
    deps.send({ prompt, sessionId, threadId, presentation: deps.presentation(), requestId })
    return "dispatched"
  }

  return {
    dispatch,
    dispatchActive: (prompt) => {
      if (request) return refuse(prompt, request)
      const target = deps.resolveTarget()
      if (target) return dispatch(prompt, target)
      warn("Quick prompt has no active call to run against", { prompt })
      deps.onFailed(prompt)
      return "no-active-call"
    },
    settle: ({ requestId }) => {
      if (request?.requestId === requestId) {
        setRequest(null)
        return "settled"
      }
      if (request === null && requestId !== lastTimedOutId) return "unknown"
      runFork(
        Effect.logDebug("Discarded a quick-prompt result for a superseded request").pipe(
          Effect.annotateLogs({ requestId, reason: request ? "newer-request-in-flight" : "already-failed-by-timeout" }),
        ),
      )
      return "superseded"
    },
    inFlight: () => request?.prompt ?? null,
  }
}
