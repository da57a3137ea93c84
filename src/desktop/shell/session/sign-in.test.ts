/*
 * Runs whole sign-ins against a local backend, from the authorize URL and the approval in a
 * browser to the code exchange, the refresh and the sign-out. `launch` stands for one start of the
 * app; launching again with the same folder restores the session that an earlier start has stored
 * there. The tests share one backend, so they compare its request counts with a number taken
 * beforehand.
 */
import { readdirSync } from "node:fs"
import { Effect } from "effect"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { buildDesktopAuthRedirectUri } from "#contract/session/desktop-auth.ts"
import { OrganizationId } from "#contract/common/identifiers.ts"
import { type LocalBackend, startBackend } from "#local/backend/server.ts"
import { MARA } from "#local/backend/world.ts"
import type { Fetch } from "../../common/fetch.ts"
import { makeLogger } from "../../common/logger.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeApiClient } from "../backend/api-client.ts"
import { desktopConfig } from "../desktop-config.ts"
import { makeScratchFolder } from "../storage/scratch-folder.fixture.ts"
import { makePersistentStore } from "./auth-token-store.ts"
import { makeAuth0NativeProvider } from "./auth0-native-provider.ts"
import { testEncryption } from "./encryption.fixture.ts"
import { makeOrganizationChangeRelay } from "./organization-change-relay.ts"
import { makeSessionEventsSubscriber } from "./session-events-subscriber.ts"
import { makeSessionManager } from "./session-manager.ts"

// The session with the app's real services and the local build's settings, against the real local backend.

const DAY_MS = 24 * 60 * 60_000
const { apiBaseUrl: baseUrl, auth0Audience, auth0ClientId, auth0Domain } = desktopConfig

let backend: LocalBackend
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend.stop())

/**
 * Only the scheme and host are replaced, so requests to the identity service and to the API both
 * reach the backend with their path and query intact.
 */
const localFetch: Fetch = (url, init) => fetch(url.replace(/^https:\/\/[^/]+/, backend.origin), init)

/** Signs in like a user in the system browser, and returns what the callback page receives. */
const approve = async (startUrl: string) => {
  // Redirects are read instead of followed, because the last one leads to the app's callback, and
  // its query holds the code and the state.
  const redirectOf = async (url: string, init: RequestInit) =>
    (await localFetch(url, { ...init, redirect: "manual" })).headers.get("location")!
  const consentPage = await redirectOf(startUrl, {})
  const callback = await redirectOf(consentPage, { method: "POST", body: new URLSearchParams({ user: MARA.id }) })
  const query = new URL(callback).searchParams
  return { code: query.get("code")!, state: query.get("state")! }
}

const launch = (userDataFolder = makeScratchFolder(), at = Date.now()) => {
  const runtime = makeTestRuntime(at)
  const { now, run, runFork } = runtime
  const pushes: Array<unknown> = []
  const store = makePersistentStore({ userDataFolder, encryption: testEncryption, logger: makeLogger(runFork) })
  const provider = makeAuth0NativeProvider(
    {
      domain: auth0Domain,
      clientId: auth0ClientId,
      audience: auth0Audience,
      redirectUri: buildDesktopAuthRedirectUri(baseUrl),
      appOrigin: baseUrl,
      fetch: localFetch,
    },
    now,
  )
  const session = makeSessionManager({ provider, store, now, runFork, pushSessionState: (push) => pushes.push(push) })
  const connection = {
    baseUrl,
    appVersion: "1.0.0",
    fetch: localFetch,
    getToken: session.getToken,
    // Each API call may force a refresh, but parallel calls still share one, because the session
    // manager runs a single refresh at a time.
    refreshToken: () => Effect.map(session.requestToken({ forceRefresh: true }), ({ token }) => token),
  }
  const api = makeApiClient({
    ...connection,
    hasSession: () => session.getSessionStatus() === "authenticated",
    currentUserId: session.heldUserId,
    onForceUpgrade: () => {},
    onWedged: () => Effect.void,
    onServerUnreachableChanged: () => {},
  })
  // Restores a stored session before the test makes requests; with a new folder nobody is signed
  // in yet.
  session.hydrate()

  const begin = async () => approve((await run(session.beginLogin({ provider: "google" }))).authorizeUrl)
  const signIn = async () => {
    const { code, state } = await begin()
    await run(session.onAuthCode(code, state))
  }
  return { ...runtime, userDataFolder, session, connection, api, pushes, begin, signIn }
}

const grantCount = () => backend.controls.requestsTo("/oauth/token").length

test("a user is still signed in the next day, after one refresh for all requests", async () => {
  const first = launch()
  await first.signIn()
  expect([first.pushes, first.session.currentUserId()]).toEqual([[{ status: "authenticated" }], MARA.id])

  const grantsBefore = grantCount()
  // The clock is a day ahead, so the restored access token has expired while its user is still
  // known. The three requests below need a token at the same time and must cost one grant, since a
  // refresh token works only once.
  const { api, run, session } = launch(first.userDataFolder, Date.now() + DAY_MS)
  expect([session.getToken(), session.heldUserId()]).toEqual([null, MARA.id])
  const organizations = await Promise.all([1, 2, 3].map(() => run(api.getCurrentOrganizationId())))
  expect([organizations, grantCount() - grantsBefore]).toEqual([Array(3).fill(MARA.organizationId), 1])

  // The valid refresh token is the one on disk.
  const third = launch(first.userDataFolder)
  expect((await third.run(third.session.requestToken({ forceRefresh: true }))).token).not.toBeNull()
})

test("a code is accepted once, and only with the state of its own login", async () => {
  const { begin, logged, run, session } = launch()
  const [one, other, last] = [await begin(), await begin(), await begin()]
  await run(session.onAuthCode(one.code, "forged"))
  // The forged state above is rejected without a request. Here the state is real but belongs to
  // another login, so the code goes out with the wrong verifier and the identity service refuses
  // it: hence one failed exchange, not two.
  await run(session.onAuthCode(one.code, other.state))
  expect(session.getSessionStatus()).toBe("unauthenticated")
  expect(logged("auth.login.exchange.failure")).toMatchObject([{ annotations: { errorCode: "invalid_grant" } }])

  const grantsBefore = grantCount()
  // The login is removed when the first call looks up its state, before the exchange, so the
  // second call finds nothing and only one grant is requested.
  await run(
    Effect.all(
      [1, 2].map(() => session.onAuthCode(last.code, last.state)),
      { concurrency: 2 },
    ),
  )
  expect([session.currentUserId(), grantCount() - grantsBefore]).toEqual([MARA.id, 1])
})

test("a sign-out deletes the file and revokes the refresh token, so a copy of it is worthless", async () => {
  const { run, session, signIn, userDataFolder } = launch()
  await signIn()
  // Launched before the sign-out, so it still holds the refresh token in memory after the file is
  // gone.
  const copy = launch(userDataFolder)
  const revocations = () => backend.controls.requestsTo("/oauth/revoke").length
  const before = revocations()
  await run(session.clear())
  expect(readdirSync(userDataFolder)).toEqual([])
  // The copy's refresh must come after this wait, since it can count on being refused only once
  // the revocation has arrived.
  await vi.waitFor(() => expect(revocations()).toBe(before + 1))
  expect(await copy.run(copy.session.requestToken({ forceRefresh: true }))).toEqual({ token: null, reason: "terminal" })
  expect(copy.pushes).toEqual([{ status: "unauthenticated" }])
})

test("a change of organization and a sign-out elsewhere arrive over the backend's stream", async () => {
  const { api, connection, logged, pushes, run, runFork, session, signIn } = launch()
  const relay = makeOrganizationChangeRelay({
    sessionManager: session,
    getCurrentOrganizationId: api.getCurrentOrganizationId,
    now: Date.now,
    openSubscription: (listeners) => {
      const subscriber = makeSessionEventsSubscriber({ ...connection, ...listeners, runFork })
      subscriber.start()
      return subscriber.stop
    },
    runFork,
  })
  relay.start()
  onTestFinished(relay.stop)
  await signIn()
  // The stream must be open before the events are sent, or the result would depend on timing.
  await vi.waitFor(() => expect(logged("subscriber.connected")).toHaveLength(1))

  const about = { userId: MARA.id, emittedAt: "2026-03-10T09:00:00.000Z" }
  const moved = { ...about, _tag: "organization_changed", organizationId: OrganizationId.make("other") } as const
  await run(backend.world.send({ to: MARA.id, stream: "session", event: moved }))
  await run(backend.world.send({ to: MARA.id, stream: "session", event: { ...about, _tag: "signed_out" } }))
  // The first push is that of the login. The two events must take effect in the order they were
  // sent, because the session passes on a change of organization only while somebody is signed in.
  await vi.waitFor(() =>
    expect(pushes.slice(1)).toMatchObject([{ toOrganizationId: "other" }, { status: "unauthenticated" }]),
  )
})
