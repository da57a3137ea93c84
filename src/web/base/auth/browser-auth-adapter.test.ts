// @vitest-environment happy-dom
import { Effect, Fiber } from "effect"
import { TestClock } from "effect/testing"
import { afterEach, expect, test, vi } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { makeAuth0AuthAdapter } from "./browser-auth-adapter.ts"
import type { IdentityClient } from "./identity-client.ts"
import * as consent from "./calendar-consent.ts"

afterEach(() => localStorage.clear())

const setUp = (overrides: Partial<Record<keyof IdentityClient, unknown>> = {}) => {
  const client = {
    isAuthenticated: async () => false,
    loginWithRedirect: vi.fn<IdentityClient["loginWithRedirect"]>(async () => {}),
    logout: vi.fn<IdentityClient["logout"]>(async () => {}),
  }
  const adapter = makeAuth0AuthAdapter({
    domain: "id.example",
    clientId: "web",
    audience: "api",
    redirectUri: "https://app.example/auth/callback",
    calendarConsent: consent.calendarConsentPolicy,
    makeClient: async () => ({ ...client, ...overrides }) as unknown as IdentityClient,
  })
  return { adapter, client, lastLogin: () => client.loginWithRedirect.mock.lastCall?.[0] }
}
const clientError = (fields: object) => Object.assign(new Error("It went wrong"), fields)

test("a Google sign-in asks for the calendar only while none is connected, and signing out clears that state", async () => {
  const { adapter, client, lastLogin } = setUp()
  consent.setDesktopCalendarConnected(true)
  await Effect.runPromise(adapter.loginWithGoogle("/threads/1"))
  expect(lastLogin()).toEqual({
    authorizationParams: { connection: "google-oauth2" },
    appState: { returnTo: "/threads/1" },
  })
  expect(consent.isCalendarImportOwed()).toBe(false)

  await Effect.runPromise(adapter.logout())
  expect(client.logout).toHaveBeenCalledWith({ logoutParams: { returnTo: `${location.origin}/logout` } })

  consent.markMicrosoftCalendarImportOwed()
  await Effect.runPromise(adapter.loginWithGoogle(""))
  expect(lastLogin()).toEqual({
    authorizationParams: {
      connection: "google-oauth2",
      connection_scope: "https://www.googleapis.com/auth/calendar.readonly openid email profile",
      access_type: "offline",
      prompt: "consent",
    },
  })
  expect([consent.isGoogleCalendarImportOwed(), consent.isMicrosoftCalendarImportOwed()]).toEqual([true, false])
})

test("a Microsoft sign-in needs a configured connection, and doesn't ask for the calendar after a refusal", async () => {
  const { adapter, lastLogin } = setUp()
  expect((await Effect.runPromise(Effect.flip(adapter.loginWithMicrosoft({}))))._tag).toBe("MicrosoftLoginUnavailable")
  await Effect.runPromise(adapter.loginWithMicrosoft({ connection: "work" }))
  expect(lastLogin()?.authorizationParams).toEqual({
    connection: "work",
    connection_scope: "Calendars.Read offline_access",
  })
  consent.markMicrosoftCalendarAskRefused()
  await Effect.runPromise(adapter.loginWithMicrosoft({ connection: "work" }))
  expect(lastLogin()?.authorizationParams).toEqual({ connection: "work" })
})

test("each new token is reported once; a failed renewal only when somebody was signed in", async () => {
  const events = recordAnalytics()
  const answers = [
    clientError({ error: "invalid_grant" }),
    "first",
    "first",
    clientError({ error: "login_required" }),
    clientError({ error: "invalid_grant" }),
    new TypeError("Failed"),
    new Error("Failed to fetch"),
    clientError({ error: "request_error" }),
    clientError({ error: "too_many_requests" }),
  ]
  const { adapter } = setUp({
    getTokenSilently: async () => {
      const answer = answers.shift()
      if (answer instanceof Error) throw answer
      return answer
    },
  })
  for (let left = answers.length; left > 0; left--) await Effect.runPromiseExit(adapter.getAccessToken())
  expect(events).toEqual([
    ["auth.token.refresh"],
    ["auth.token.refresh.failure", { reason: "invalid_grant" }],
    ["auth.token.refresh.failure", { reason: "network_error" }],
    ["auth.token.refresh.failure", { reason: "network_error" }],
    ["auth.token.refresh.failure", { reason: "network_error" }],
    ["auth.token.refresh.failure", { reason: "network_error" }],
  ])
})

test("an attempt for a token that times out is repeated twice", async () => {
  const timeout = clientError({ error: "timeout" })
  const getTokenSilently = vi.fn<() => Promise<string>>(async () => "token")
  const { adapter } = setUp({ getTokenSilently })
  getTokenSilently.mockRejectedValueOnce(timeout).mockRejectedValueOnce(timeout)
  expect(await Effect.runPromise(adapter.getAccessToken())).toBe("token")
  getTokenSilently.mockRejectedValue(timeout)
  expect((await Effect.runPromiseExit(adapter.getAccessToken()))._tag).toBe("Failure")
})

test("a token that the backend has refused is renewed, but not again at once", async () => {
  const renewals = [0, 1, 2] // The first one shares an attempt that was already running.
  let issued = 0
  const { adapter } = setUp({
    getTokenSilently: async (options?: { readonly cacheMode?: "off" }) =>
      `token ${options?.cacheMode === "off" ? (issued = renewals.shift()!) : issued}`,
  })
  const tokens: Array<string> = []
  for (const refused of [undefined, "token 0", "token 0", "token 0", "token 1"]) {
    tokens.push(await Effect.runPromise(adapter.getAccessToken(refused)))
  }
  expect(tokens).toEqual(["token 0", "token 0", "token 1", "token 1", "token 1"])
})

test.each([
  [clientError({ error: "cancelled" }), "cancelled", "Login popup was closed"],
  [clientError({ error: "timeout" }), "timeout", "Login popup timed out"],
  [clientError({ error: "popup_open" }), "blocked", "Popup was blocked by the browser"],
  [clientError({ error_description: "Please verify your email" }), "unknown", "Please verify your email"],
  [clientError({ error_description: "" }), "unknown", "Popup login failed"],
  [clientError({}), "unknown", "It went wrong"],
  ["no error object", "unknown", "Popup login failed"],
])("popup failure %#", async (error, reason, message) => {
  const { adapter } = setUp({ loginWithPopup: () => Promise.reject(error) })
  const failure = await Effect.runPromise(Effect.flip(adapter.loginWithPopup("signup")))
  expect([failure.reason, failure.message]).toEqual([reason, message])
})

test.each([
  [{ returnTo: "/home" }, { returnTo: "/home" }],
  [{ returnTo: 7 }, {}],
  [undefined, {}],
])("the callback's state %j gives %j", async (appState, result) => {
  const { adapter } = setUp({ handleRedirectCallback: async () => ({ appState }) })
  expect(await Effect.runPromise(adapter.handleRedirectCallback())).toEqual(result)
})

test.each(["loginWithGoogle", "logout"] as const)("after %s no token is fetched while the page is leaving", (step) =>
  Effect.gen(function* () {
    const getTokenSilently = vi.fn<IdentityClient["getTokenSilently"]>(async () => "token")
    const { adapter } = setUp({ getTokenSilently })
    yield* adapter[step]()
    const token = yield* Effect.forkChild(adapter.getAccessToken())
    yield* TestClock.adjust(4999)
    expect(getTokenSilently).not.toHaveBeenCalled()
    yield* TestClock.adjust(1)
    expect(yield* Fiber.join(token)).toBe("token")
  }).pipe(Effect.provide(TestClock.layer()), Effect.runPromise),
)
