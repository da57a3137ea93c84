import { Cause, Effect, Exit } from "effect"
import { LOGIN_CALLBACK_FAILED } from "#contract/session/desktop-auth.ts"
import { isAccessEndedRefusal, userOf, type UserResult } from "#web/account/current-user.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import {
  clearCalendarImportsOwed,
  isCalendarImportOwed,
  isMicrosoftCalendarImportOwed,
  markMicrosoftCalendarAskRefused,
} from "#web/base/auth/calendar-consent.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { errorDescriptionOf } from "#web/base/auth/identity-failures.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import type { Query } from "../../root/query.ts"
import { asksToVerify, AUTH_ERROR_COPY, denialCopy, needsApproval } from "../denial-copy.ts"
import { restartAfterVerification } from "../restart-after-verification.ts"
import {
  type AuthEntryPath,
  clearPendingReturnTo,
  getPendingReturnTo,
  takeAuthEntryPath,
  trackLoginSuccess,
} from "../sign-in-memory.ts"
import { DESKTOP_CALLBACK_URL } from "./desktop-handoff.ts"
import { callbackFailureCause, missingParamsCause } from "./failure-causes.ts"

export type CallbackOutcome =
  | { readonly next: "app"; readonly path: string }
  | { readonly next: "login"; readonly path: AuthEntryPath; readonly query: Query; readonly error: string | null }
  /** The page is being redirected to the identity service. */
  | { readonly next: "leaving" }
  /** An earlier mount of the page is already exchanging the code. */
  | { readonly next: "nothing" }

interface Visit {
  readonly pathname: string
  readonly search: string
  readonly reloadUser: () => Promise<UserResult>
}

/** Exchanges the code for a session, and caches its first token in the adapter. */
export const runAuthCallback = Effect.fnUntraced(function* (search: string) {
  yield* Effect.logDebug("[auth-callback] processing OAuth callback")
  const url = isDesktopApp() ? DESKTOP_CALLBACK_URL + search : undefined
  yield* Effect.logDebug("[auth-callback] resolved callback source").pipe(
    Effect.annotateLogs({ source: url ? "desktop-deeplink" : "window.location" }),
  )
  const adapter = getAuthAdapter()
  const result = yield* adapter.handleRedirectCallback(url)
  yield* Effect.logDebug("[auth-callback] redirect callback handled").pipe(
    Effect.annotateLogs({ returnTo: result.returnTo ?? "none" }),
  )
  yield* adapter.getAccessToken()
  return result
})

/** The next attempt leads where this one would have led, such as to an invitation. */
const failed = (message?: string, returnTo = getPendingReturnTo()): CallbackOutcome => ({
  next: "login",
  path: takeAuthEntryPath(),
  query: { error: LOGIN_CALLBACK_FAILED, message, returnTo: acceptedReturnPath(returnTo) },
  error: message ?? AUTH_ERROR_COPY.fallback,
})

const unverified = async (message: string): Promise<CallbackOutcome> => {
  await restartAfterVerification(message, getPendingReturnTo())
  return { next: "leaving" }
}

/**
 * Completes a browser sign-in and says where the visitor goes next. Make one per page: it ensures that a code is used
 * only once.
 */
export const makeAuthCallback = () => {
  let isExchanging = false
  let snapshot: { readonly search: string; readonly calendar: boolean; readonly outlookCalendar: boolean } | undefined

  /**
   * The flags for owed calendar imports tell what the refused sign-in asked for. They are cleared here, so a second
   * call for the same query gets the snapshot.
   */
  const takeCalendarAsk = (search: string) => {
    if (snapshot?.search !== search || isCalendarImportOwed()) {
      snapshot = { search, calendar: isCalendarImportOwed(), outlookCalendar: isMicrosoftCalendarImportOwed() }
      clearCalendarImportsOwed()
    }
    return snapshot
  }

  const explainRefusal = async ({ pathname, search }: Visit): Promise<CallbackOutcome> => {
    const query = new URLSearchParams(search)
    const error = query.get("error")
    const description = query.get("error_description")
    const explanation = description ?? error
    console.error("[auth-callback] Missing callback params, redirecting to login", {
      error: explanation,
      path: pathname,
    })
    getAnalytics().trackEvent("auth.login.failure", {
      reason: "missing_callback_params",
      cause: missingParamsCause(explanation),
    })

    const asked = takeCalendarAsk(search)
    const context = { surface: "web_tab", outlookCalendarRequested: asked.outlookCalendar } as const
    const denial = error ? denialCopy(error, description, context) : null
    const kind = denial?.denialKind ?? null
    if (asked.outlookCalendar && needsApproval(kind)) markMicrosoftCalendarAskRefused()

    if (explanation !== null && asksToVerify(explanation)) return unverified(explanation)
    const isAboutCalendar =
      asked.calendar && (needsApproval(kind) || kind === "unavailable" || error === "access_denied")
    return failed(isAboutCalendar ? denial?.copy : undefined)
  }

  const abandon = (): void => {
    isExchanging = false
    clearCalendarImportsOwed()
  }

  const explainFailure = async (cause: Cause.Cause<unknown>, { pathname }: Visit): Promise<CallbackOutcome> => {
    abandon()
    const error = Cause.squash(cause)
    console.error("[auth-callback] Authentication failed", {
      cause: Cause.pretty(cause),
      squashed: String(error ?? "unknown"),
      path: pathname,
      hasCode: true,
      hasState: true,
    })
    getAnalytics().trackEvent("auth.login.failure", { reason: "callback_failed", cause: callbackFailureCause(error) })
    const description = errorDescriptionOf(error)
    return description !== undefined && asksToVerify(description) ? unverified(description) : failed()
  }

  const admit = (result: UserResult, path: string): CallbackOutcome => {
    const user = userOf(result)
    if (user) {
      trackLoginSuccess(user.id, user.providerUserId)
      return { next: "app", path }
    }
    abandon()
    const returnTo = path === "/" ? undefined : path
    if (!isAccessEndedRefusal(result)) return failed(undefined, returnTo)
    return { next: "login", path: takeAuthEntryPath(), query: { returnTo }, error: null }
  }

  return async (visit: Visit): Promise<CallbackOutcome> => {
    if (isExchanging) return { next: "nothing" }
    const query = new URLSearchParams(visit.search)
    if (!query.get("code") || !query.get("state")) return explainRefusal(visit)
    isExchanging = true
    const exchange = await Effect.runPromiseExit(runAuthCallback(visit.search))
    if (Exit.isFailure(exchange)) return explainFailure(exchange.cause, visit)
    clearPendingReturnTo()
    return admit(await visit.reloadUser(), acceptedReturnPath(exchange.value.returnTo) ?? "/")
  }
}
