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
  /** A "superseded" result must not be shown: its request has been given up, or the user waits for a newer one. */
  readonly settle: (result: Pick<PromptResultPayload, "requestId">) => "settled" | "superseded" | "unknown"
  /** Gives up a request about any other recording session. Its answer would seem to be about the call under way. */
  readonly giveUpUnlessAbout: (sessionId: string | null) => void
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
  readonly sessionId: string
  readonly cancelTimer: Cancel
}

/** Sends quick prompts to the web app, which answers them. One request runs at a time, with a timeout. */
export const makePromptDispatch = (deps: PromptDispatchDeps): PromptDispatch => {
  const { newRequestId = uuidV7, runFork } = deps
  let request: PromptRequest | null = null
  /** The requests that ended without a result, and why. */
  const givenUp = new Map<string, string>()

  const warn = (text: string, annotations: Record<string, unknown>) =>
    runFork(Effect.logWarning(text).pipe(Effect.annotateLogs(annotations)))

  const setRequest = (next: PromptRequest | null): void => {
    request?.cancelTimer()
    request = next
    deps.onInFlightChanged(next?.prompt ?? null)
  }

  const giveUp = (requestId: string, reason: string): void => {
    setRequest(null)
    givenUp.set(requestId, reason)
  }

  const refuse = (prompt: PromptKind, pending: PromptRequest): "refused" => {
    warn("Quick prompt refused: a request is already in flight", { prompt, inFlight: pending.prompt })
    return "refused"
  }

  const timeOut = (prompt: PromptKind, requestId: string): void => {
    warn("Quick prompt timed out waiting for a result", { prompt, requestId })
    giveUp(requestId, "already-failed-by-timeout")
    deps.onFailed(prompt)
  }

  const dispatch: PromptDispatch["dispatch"] = (prompt, { sessionId, threadId }) => {
    if (request) return refuse(prompt, request)
    const requestId = newRequestId()
    const cancelTimer = deps.scheduleTimeout(() => timeOut(prompt, requestId), PROMPT_RESULT_TIMEOUT_MS)
    setRequest({ prompt, requestId, sessionId, cancelTimer })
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
      const reason = request ? "newer-request-in-flight" : givenUp.get(requestId)
      if (reason === undefined) return "unknown"
      runFork(
        Effect.logDebug("Discarded a quick-prompt result for a superseded request").pipe(
          Effect.annotateLogs({ requestId, reason }),
        ),
      )
      return "superseded"
    },
    giveUpUnlessAbout: (sessionId) => {
      if (request && request.sessionId !== sessionId) giveUp(request.requestId, "no-longer-wanted")
    },
    inFlight: () => request?.prompt ?? null,
  }
}
