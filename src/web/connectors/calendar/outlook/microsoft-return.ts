/*
 * Decides the next step of a Microsoft connection from the callback URL. A return with a code
 * submits it and then goes to the same page with the state alone; that visit observes the attempt
 * until it settles and maps the result to an ending. Refusals are recorded on the attempt where
 * possible, and a URL without a state falls back on the attempt in the status. The effects don't
 * fail: request failures become endings too.
 */
import { Effect } from "effect"
import type { AtomRegistry } from "effect/reactivity"
import { classifyMicrosoftConsentError } from "#web/api/calendar/microsoft-denial.ts"
import type { MicrosoftConnectAttempt } from "#web/api/calendar/microsoft-oauth.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import type { CallbackParams } from "#web/base/oauth-callback.ts"
import { CONNECTORS_SETTINGS_PATH } from "../../oauth/return-path.ts"
import { type CallbackEnding, failed } from "../../oauth/use-oauth-return.ts"
import { bounceCalendarReturn } from "../calendar-bounce.ts"
import { microsoftOAuthStatusQuery } from "../use-calendar-connection-status.ts"
import { attemptReturnPath, type MicrosoftDenial } from "./microsoft-denial-outcome.ts"
import {
  type AttemptRequestFailure,
  isMicrosoftAttemptSettling,
  type useMicrosoftApproval,
} from "./use-microsoft-approval.ts"

export const MICROSOFT_CALLBACK_PATH = "/auth/microsoft/callback"
export const OUTLOOK_CONNECT_FAILED_TEXT = "Couldn't connect Outlook Calendar. Please try again."

/** What only Outlook's callback page can show. */
export type MicrosoftView = MicrosoftDenial | { readonly kind: "unreachable" }
type Ending = CallbackEnding | MicrosoftView

interface Page {
  readonly registry: AtomRegistry.AtomRegistry
  readonly query: string
  readonly attempts: ReturnType<typeof useMicrosoftApproval>
  readonly onWatchSetupFailed: () => void
}

const TO_SETTINGS: Ending = { kind: "leave", returnPath: CONNECTORS_SETTINGS_PATH }

/** The same page with the state alone: the code leaves the address bar, and a reload resumes. */
const toObserving = (state: string): Ending => ({
  kind: "leave",
  returnPath: `${MICROSOFT_CALLBACK_PATH}?${new URLSearchParams({ state })}`,
})

/**
 * Connected, denied and failed attempts each get their own ending. What remains, including a
 * failure whose reason is "cancelled", refreshes the status and goes to the settings without an
 * error.
 */
const settleAttempt = (attempt: MicrosoftConnectAttempt, { attempts, onWatchSetupFailed }: Page): Ending => {
  const { failure, phase, watch } = attempt
  if (phase === "connected") {
    attempts.settleConnected()
    // The calendar is connected all the same, so this adds a toast and doesn't change where the
    // page goes.
    if (watch === "failed") onWatchSetupFailed()
    return { kind: "leave", returnPath: attemptReturnPath(attempt) }
  }
  if (phase === "denied") return { kind: "recorded", attempt }
  if (phase === "failed" && failure?.reason !== "cancelled")
    return failed(failure?.message || OUTLOOK_CONNECT_FAILED_TEXT)
  attempts.refreshStatus()
  return TO_SETTINGS
}

/**
 * Splits failures in two: "not_found" gets the ending that the caller chose, and every other kind
 * becomes "unreachable", the view that offers a retry.
 */
const follow = <A>(
  request: Effect.Effect<A, AttemptRequestFailure>,
  onSuccess: (answer: A) => Ending,
  whenNotFound: Ending,
): Effect.Effect<Ending> =>
  Effect.match(request, {
    onSuccess,
    onFailure: ({ kind }): Ending => (kind === "not_found" ? whenNotFound : { kind: "unreachable" }),
  })

/** The next step of the connect attempt that the callback page's URL names. */
export const finishMicrosoftReturn = (search: CallbackParams, page: Page): Effect.Effect<Ending> => {
  const { code, error, error_description: description = null, state } = search
  const { attempts } = page
  const bounced = bounceCalendarReturn("microsoft", page.query)
  if (bounced) return Effect.succeed(bounced)

  if (error) {
    // Worked out before any request because it is the fallback in three cases: no state in the
    // URL, an attempt that isn't found, and an attempt that isn't in the denied phase after
    // recording.
    const witnessed: Ending = { kind: "witnessed", denialKind: classifyMicrosoftConsentError(error, description) }
    if (!state) return Effect.succeed(witnessed)
    return follow(
      attempts.recordDenial(state, error, description),
      (attempt) => (attempt.phase === "denied" ? { kind: "recorded", attempt } : witnessed),
      witnessed,
    )
  }
  // Without a state the URL names no attempt. The status is read afresh, and if its attempt is
  // still settling, the page goes on to observe that one.
  if (!state) {
    return Effect.map(
      Effect.promise(() => reloadQuery(page.registry, microsoftOAuthStatusQuery)),
      ({ data }) =>
        data?.attempt && isMicrosoftAttemptSettling(data.attempt) ? toObserving(data.attempt.state) : TO_SETTINGS,
    )
  }
  // Both answers lead to observing. With state "s1" the next URL is
  // "/auth/microsoft/callback?state=s1", and what became of the attempt is learned there. An
  // unreachable backend keeps the code in the URL, so a retry can submit it again.
  if (code) return follow(attempts.submitCode(state, code), () => toObserving(state), toObserving(state))
  // Reached with a state alone, which is also what a reload during the wait finds. An attempt that
  // isn't found has nothing to report, so the page goes to the settings.
  return follow(attempts.observeUntilSettled(state), (attempt) => settleAttempt(attempt, page), TO_SETTINGS)
}
