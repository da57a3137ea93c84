/*
 * Holds the requests that carry a Microsoft connect attempt forward once the user is back from the
 * consent page: submitting the code, watching the attempt settle, recording a denial, and
 * reporting that approval was asked for. The first three are plain effects with shared retries,
 * run by the page. The last is a promise-returning action whose progress the hook keeps as state.
 * Requests that change the approval or record a denial pass the connection's reactivity keys, so
 * the status query is read again after them.
 */
import { RegistryContext } from "@effect/atom-react"
import { Effect, Schedule } from "effect"
import { use, useMemo, useState } from "react"
import { clipped } from "#contract/common/text.ts"
import { MicrosoftOAuthGroup } from "#web/api/calendar/microsoft-oauth-group.ts"
import { MAX_DENIAL_DESCRIPTION_LENGTH, type MicrosoftConnectAttempt } from "#web/api/calendar/microsoft-oauth.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { timeLimit } from "#web/api/client/failures.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { noteCalendarOAuthReturn } from "../calendar-oauth-return.ts"
import {
  MICROSOFT_CONNECTION_KEYS as reactivityKeys,
  microsoftOAuthStatusQuery,
} from "../use-calendar-connection-status.ts"

/**
 * Applies to a single try, not to a request with all its retries.
 */
const REQUEST_TIME_LIMIT = "10 seconds"

export interface AttemptRequestFailure {
  readonly kind: "not_found" | "unreachable"
}

export type ApprovalRequestOutcome = "sending" | "recorded" | "attempt_expired" | "failed"

/**
 * A connected attempt is still settling while its `watch` is null, so observeUntilSettled goes on
 * polling past the code exchange itself.
 */
export const isMicrosoftAttemptSettling = ({ phase, watch }: MicrosoftConnectAttempt): boolean =>
  phase === "exchanging" || (phase === "connected" && watch === null)

/**
 * The order of the steps matters. The time limit comes before the mapping, so a timeout also
 * becomes "unreachable", and the mapping comes before the retry, which decides by kind. At worst
 * five tries of 10 s and pauses of 7.5 s take 57.5 s.
 */
export const withAttemptRetry = <A, E>(request: Effect.Effect<A, E>): Effect.Effect<A, AttemptRequestFailure> =>
  request.pipe(
    timeLimit(REQUEST_TIME_LIMIT),
    Effect.mapError((error): AttemptRequestFailure => ({
      kind: errorTagOf(error) === "MicrosoftConnectAttemptNotFound" ? "not_found" : "unreachable",
    })),
    Effect.retry({
      schedule: Schedule.exponential("500 millis"),
      times: 4,
      // An attempt the backend doesn't know won't appear by asking again, so not_found ends the
      // request at once.
      while: ({ kind }) => kind === "unreachable",
    }),
  )

/** Effects, so that the page that runs one can cancel it. */
const attemptOperations = {
  submitCode: (state: string, code: string) =>
    withAttemptRetry(ApiClient.call(MicrosoftOAuthGroup, "completeMicrosoftOAuth", { payload: { state, code } })),

  // Each poll has its own retries, so a short outage doesn't end the watch; it fails only when one
  // poll has used up its tries or the attempt isn't found.
  observeUntilSettled: (state: string) =>
    Effect.repeat(
      withAttemptRetry(ApiClient.call(MicrosoftOAuthGroup, "observeMicrosoftConnectAttempt", { payload: { state } })),
      { schedule: Schedule.spaced("1 second"), while: isMicrosoftAttemptSettling },
    ),

  recordDenial: (state: string, error: string, errorDescription: string | null) =>
    withAttemptRetry(
      ApiClient.call(MicrosoftOAuthGroup, "recordMicrosoftOAuthDenial", {
        payload: {
          state,
          error,
          // Its code comes first. The rest can be long, and would have the whole request refused.
          errorDescription: errorDescription && clipped(errorDescription, MAX_DENIAL_DESCRIPTION_LENGTH),
        },
        reactivityKeys,
      }),
    ),
}

/**
 * Sent once, without the retries of the other operations, as the user can press the button again.
 * Both results become an outcome, so the effect has no failure left to handle.
 */
const sendApprovalRequested = (state: string): Effect.Effect<ApprovalRequestOutcome> =>
  ApiClient.call(MicrosoftOAuthGroup, "markMicrosoftApprovalRequested", { payload: { state }, reactivityKeys }).pipe(
    timeLimit(REQUEST_TIME_LIMIT),
    Effect.match({
      onSuccess: () => "recorded",
      // A timeout or any other error counts as "failed", which keeps the button; only the missing
      // attempt is final.
      onFailure: (error) => (errorTagOf(error) === "MicrosoftApprovalAttemptNotFound" ? "attempt_expired" : "failed"),
    }),
  )

/** The page's side of an Outlook connect attempt, from Microsoft's return on. Each operation keeps its identity. */
export const useMicrosoftApproval = () => {
  const registry = use(RegistryContext)
  const [approvalRequestOutcome, setOutcome] = useState<ApprovalRequestOutcome | null>(null)
  // Memoised on the registry, so callers can list an operation among an effect's dependencies
  // without rerunning it on each render. The outcome stays outside, since it changes.
  const operations = useMemo(() => {
    const refreshStatus = () => registry.refresh(microsoftOAuthStatusQuery)
    return {
      ...attemptOperations,
      refreshStatus,
      // The return is noted before the refresh, so that the note is in place when the refreshed
      // status shows the connection and useCalendarIntegration looks for it.
      settleConnected: (): void => {
        noteCalendarOAuthReturn(registry)
        refreshStatus()
      },
      // Setting "sending" first replaces an earlier failure text and disables the button until the
      // answer is in.
      markApprovalRequested: async (state: string): Promise<void> => {
        setOutcome("sending")
        setOutcome(await runInSession(sendApprovalRequested(state)))
      },
    }
  }, [registry])
  return { ...operations, approvalRequestOutcome }
}
