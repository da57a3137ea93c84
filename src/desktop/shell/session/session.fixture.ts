/*
 * Builds a session manager on a real provider, a test runtime and a scripted fetch, and records
 * what it would send to pages. `makeTestSession` hands out the same runtime and the same lists
 * that the session uses, so advancing the time affects the session too. Overrides are applied last
 * and can replace any of the defaults.
 */
import { Effect } from "effect"
import type { AuthBeginLoginPayload, AuthDiagnosticPayload } from "#contract/session/session-state.ts"
import { makeScriptedFetch } from "../../common/fetch.fixture.ts"
import { makeTestRuntime, type TestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeAuth0NativeProvider } from "./auth0-native-provider.ts"
import { makeSessionManager, type SessionManagerDeps } from "./session-manager.ts"
import { accessTokenOf } from "./tokens.fixture.ts"

export const TOKEN_LIFE_MS = 300_000

/** The identity service's answer to a grant; a refresh token of null is left out. */
export const granted = (userId = "mara", serial = 0, refreshToken: string | null = `refresh-${serial}`) =>
  Response.json({ access_token: accessTokenOf(userId, serial), refresh_token: refreshToken ?? undefined })

/** A real session manager and provider, with a fake identity service whose responses the test sets. */
export const makeTestSession = (
  overrides: Partial<SessionManagerDeps> = {},
  runtime: TestRuntime = makeTestRuntime(),
  identity = makeScriptedFetch(),
) => {
  const pushes: Array<unknown> = []
  const diagnostics: Array<AuthDiagnosticPayload> = []
  const config = { domain: "id.test", clientId: "c", audience: "a", redirectUri: "r", appOrigin: "https://app.test" }
  const session = makeSessionManager({
    provider: makeAuth0NativeProvider({ ...config, fetch: identity.fetch }, runtime.now),
    runFork: runtime.runFork,
    now: runtime.now,
    // State changes and answers to pages share one list, so that a test can check their order;
    // diagnostics are kept apart.
    pushSessionState: (change) => void pushes.push(change),
    pushTokenReady: (answer) => void pushes.push(answer),
    pushAuthDiagnostic: (diagnostic) => void diagnostics.push(diagnostic),
    ...overrides,
  })

  /** Returns the login's `state`. */
  const begin = async (request: Partial<AuthBeginLoginPayload> = {}): Promise<string> => {
    const { authorizeUrl } = await runtime.run(Effect.orDie(session.beginLogin({ provider: "google", ...request })))
    // `beginLogin` returns only the URL, so the state is read from its query, where the identity
    // service would find it.
    return new URL(authorizeUrl).searchParams.get("state")!
  }
  const signIn = async (request: Partial<AuthBeginLoginPayload> = {}, answer = granted()): Promise<void> => {
    // Queued before the code is delivered, because the exchange fetches it right then.
    identity.reply(answer)
    await runtime.run(session.onAuthCode("code", await begin(request)))
  }
  return { ...runtime, session, identity, pushes, diagnostics, begin, signIn }
}
