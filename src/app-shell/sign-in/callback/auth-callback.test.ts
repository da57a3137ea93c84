// @vitest-environment happy-dom
import { Effect } from "effect"
import { AsyncResult } from "effect/reactivity"
import { afterEach, expect, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import type { UserResult } from "#web/account/current-user.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { signInWith } from "#testing/auth-adapter.ts"
import { type AuthAdapter, OAuthCallbackFailed } from "#web/base/auth/auth-adapter.ts"
import * as consent from "#web/base/auth/calendar-consent.ts"
import { recordConsole } from "#testing/page.ts"
import { captureFirstTouch } from "../../marketing/first-touch.ts"
import { AUTH_ERROR_COPY } from "../denial-copy.ts"
import { authEntryPath, rememberAuthMode, setPendingReturnTo } from "../sign-in-memory.ts"
import { makeAuthCallback } from "./auth-callback.ts"

afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

const WITH_CODE = "?code=1&state=2"

const setUp = (adapter: Partial<AuthAdapter> = {}, user: UserResult = AsyncResult.success(MARA)) => {
  recordConsole("error")
  signInWith("token", adapter)
  const finish = makeAuthCallback()
  return (search: string) => finish({ pathname: "/auth/callback", search, reloadUser: async () => user })
}
const returningTo = (returnTo: string) => ({ handleRedirectCallback: () => Effect.succeed({ returnTo }) })

test("a code is used once, and the campaign is reported with the first sign-in only", async () => {
  const events = recordAnalytics()
  captureFirstTouch("?utm_source=news", "", "/signup")
  rememberAuthMode("signup")
  const arrive = setUp(returningTo("/threads/1"))
  expect(await Promise.all([arrive(WITH_CODE), arrive(WITH_CODE)])).toEqual([
    { next: "app", path: "/threads/1" },
    { next: "nothing" },
  ])
  expect(await setUp(returningTo("//evil.example"))(WITH_CODE)).toEqual({ next: "app", path: "/" })

  const who = { userId: MARA.id, provider: "google" }
  expect(events).toEqual([
    ["auth.login.success", { ...who, source: "signup_page", utm_source: "news", landing_page: "/signup" }],
    ["auth.login.success", { ...who, source: "login_page" }],
  ])
})

test("a failed exchange returns to the page where the sign-in began, and leaves no calendar import pending", async () => {
  const events = recordAnalytics()
  rememberAuthMode("signup")
  setPendingReturnTo("/invite")
  consent.markGoogleCalendarImportOwed()
  const arrive = setUp({
    handleRedirectCallback: () => Effect.fail(new OAuthCallbackFailed({ message: "Invalid state" })),
  })
  expect(await arrive(WITH_CODE)).toEqual({
    next: "login",
    path: "/signup",
    query: { error: "callback_failed", returnTo: "/invite" },
    error: AUTH_ERROR_COPY.fallback,
  })
  expect([consent.isCalendarImportOwed(), authEntryPath()]).toEqual([false, "/login"])
  expect(events).toEqual([["auth.login.failure", { reason: "callback_failed", cause: "state_expired" }]])
})

test.each([
  ["/invite", "AccessEndedRefusal", { returnTo: "/invite" }, null],
  ["/", "AccessEndedRefusal", {}, null],
  ["/invite", "ResponseError", { error: "callback_failed", returnTo: "/invite" }, AUTH_ERROR_COPY.fallback],
  ["/", "ResponseError", { error: "callback_failed" }, AUTH_ERROR_COPY.fallback],
])("a user who wants to go to %s but gets %s keeps the return path", async (returnTo, _tag, query, error) => {
  const arrive = setUp(returningTo(returnTo), AsyncResult.fail({ _tag }))
  expect(await arrive(WITH_CODE)).toEqual({ next: "login", path: "/login", query, error })
})

test.each([
  [false, "?error=access_denied", undefined, false],
  [true, "?error=access_denied", AUTH_ERROR_COPY.cancelled, false],
  [true, "?error=server_error", undefined, false],
  [true, "?error=access_denied&error_description=AADSTS65001", AUTH_ERROR_COPY.organization_approval_outlook, true],
])("asked for Outlook: %s, refused with %s", async (asked, search, message, isRefusalKept) => {
  if (asked) consent.markMicrosoftCalendarImportOwed()
  const arrive = setUp()
  const outcome = await arrive(search)
  expect(outcome).toMatchObject({
    query: { error: "callback_failed", message },
    error: message ?? AUTH_ERROR_COPY.fallback,
  })
  expect([consent.isCalendarImportOwed(), consent.isMicrosoftCalendarAskRefused()]).toEqual([false, isRefusalKept])
  expect(await arrive(search)).toEqual(outcome)
})

test("an unverified e-mail address ends the identity session and shows the identity service's message", async () => {
  rememberAuthMode("signup")
  setPendingReturnTo("/threads/1")
  const clearSessionAndRedirect = vi.fn<AuthAdapter["clearSessionAndRedirect"]>(() => Effect.void)
  const arrive = setUp({ clearSessionAndRedirect })
  expect(await arrive("?error=access_denied&error_description=Verify+it")).toEqual({ next: "leaving" })
  expect(clearSessionAndRedirect).toHaveBeenCalledWith(
    "/login?error=callback_failed&message=Verify%20it&returnTo=%2Fthreads%2F1&signup=1",
  )
})
