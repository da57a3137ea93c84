/*
 * Drives the session manager through logins, refreshes, refused tokens and sign-outs, and checks
 * what it announces, sends to the identity service and hands out. Tests queue the service's
 * answers first and then start the action that uses them up, so the order of the replies must
 * match the order of the requests. Tokens, state changes and answers to pages can land in one
 * shared list, which shows their order. Time is moved by hand, so limits are tested to the
 * millisecond.
 */
import { Effect } from "effect"
import { describe, expect, test } from "vitest"
import { GOOGLE_CALENDAR_SCOPE } from "#contract/session/desktop-auth.ts"
import { type AuthTokenStore, makeHermeticAuthTokenStore } from "./auth-token-store.ts"
import { granted, makeTestSession, TOKEN_LIFE_MS } from "./session.fixture.ts"
import { accessTokenOf } from "./tokens.fixture.ts"

const TEN_MINUTES = 600_000
const SIGNED_OUT = { status: "unauthenticated" }
/**
 * The status is the same for each refusal, so only the error code tells a permanent failure from a
 * temporary one: in a refresh, "invalid_grant" ends the session and "busy" leaves it as it is.
 */
const refusal = (error: string) => Response.json({ error }, { status: 403 })

describe("a login", () => {
  test("announces its token, then the state, then its completion", async () => {
    const { begin, diagnostics, identity, pushes, run, session } = makeTestSession()
    // Both listeners write to the list that also receives the state push, so one comparison covers
    // the order across the three channels.
    session.subscribe((token) => pushes.push(token))
    session.subscribeLoginComplete((state) => pushes.push(state))
    const state = await begin()
    identity.reply(granted())
    await run(session.onAuthCode("code", state))
    expect(pushes).toStrictEqual([accessTokenOf("mara"), { status: "authenticated" }, state])
    expect(diagnostics).toEqual([
      { stage: "callback_received" },
      { stage: "exchange_succeeded", elapsedMs: 0, provider: "google" },
    ])
  })

  test.each([
    [true, { returnTo: "/threads/a" }],
    [false, { returnTo: "/threads/a", calendarRequested: "google" }],
  ])("with a page open (%s) leaves %o for the next snapshot, once", async (isOpen, kept) => {
    const { pushes, session, signIn } = makeTestSession({ isRendererOpen: () => isOpen })
    await signIn({ returnTo: "/threads/a", connectionScope: GOOGLE_CALENDAR_SCOPE })
    const status = "authenticated"
    // The push is the same with or without a page. What differs is what stays behind: an open page
    // has already been told about the calendar, so only `returnTo` is kept for the next one.
    expect(pushes).toEqual([{ status, returnTo: "/threads/a", calendarRequested: "google" }])
    expect([session.takeInitialState(), session.takeInitialState()]).toEqual([{ status, ...kept }, { status }])
  })

  test.each([
    [{ connectionScope: "Calendars.Read" }, { reason: "provider_mismatch" }],
    [{ connectionScope: "x".repeat(200) }, { reason: "not_allowlisted", scope: "x".repeat(128) }],
    [{ returnTo: "//elsewhere" }, { returnTo: "//elsewhere" }],
    [{ returnTo: "settings" }, { returnTo: "settings" }],
  ])("drops the options that aren't allowed (%#)", async (request, annotations) => {
    const { logged, pushes, signIn } = makeTestSession()
    // A bad option is dropped and logged, but the login goes on without it. The request names
    // Google by default, so `Calendars.Read` counts as another provider's scope, and a scope of
    // 200 characters is logged with its first 128.
    await signIn(request)
    expect(pushes).toEqual([{ status: "authenticated" }])
    expect(logged(".rejected")).toMatchObject([{ annotations }])
  })

  type Session = ReturnType<typeof makeTestSession>

  test.each<[string, (world: Session, state: string) => unknown, string | undefined]>([
    ["ten minutes", ({ advance }) => advance(TEN_MINUTES), undefined],
    ["more than ten minutes", ({ advance }) => advance(TEN_MINUTES + 1), "state_unknown_or_expired"],
    ["15 other logins", ({ begin }) => Promise.all(Array.from({ length: 15 }, () => begin())), undefined],
    [
      "16 other logins",
      ({ begin }) => Promise.all(Array.from({ length: 16 }, () => begin())),
      "state_unknown_or_expired",
    ],
    ["an error for it", ({ session }, state) => session.onAuthError({ error: "e", state }), "attempt_failed"],
    [
      "the same code",
      ({ run, session }, state) => run(session.onAuthCode("code", state)),
      "replay_after_authenticated",
    ],
  ])("whose code comes after %s (%#)", async (_, between, reason) => {
    const world = makeTestSession()
    const state = await world.begin()
    world.identity.reply(granted())
    // Runs while the login is pending. With 15 others there are 16 pending logins and this one
    // survives; a 17th pushes out the oldest, which is this one.
    await between(world, state)
    await world.run(world.session.onAuthCode("code", state))
    expect(world.diagnostics.at(-1)).toMatchObject(
      reason ? { stage: "callback_rejected", reason } : { stage: "exchange_succeeded" },
    )
  })

  test("that is rejected doesn't affect the current session", async () => {
    const { diagnostics, session, signIn } = makeTestSession()
    await signIn()
    // The failed exchange returns before any token is stored, so mara stays signed in. The pending
    // login was consumed before the exchange, which is why none is left even though it failed.
    await signIn({}, refusal("invalid_grant"))
    expect(diagnostics.at(-1)).toMatchObject({ stage: "exchange_failed", reason: "terminal", httpStatus: 403 })
    expect([session.currentUserId(), session.pendingLoginCount()]).toEqual(["mara", 0])
  })

  test("that failed is found by its state", async () => {
    const { advance, begin, session } = makeTestSession()
    const state = await begin({ returnTo: "/home" })
    const attempt = { provider: "google", calendarRequested: false, returnTo: "/home" }
    const report = (state?: string) => session.onAuthError({ error: "access_denied", ...(state && { state }) })
    expect([report(), report("other"), report(state), report(state)]).toEqual([
      { correlated: false, reason: "missing_state" },
      { correlated: false, reason: "unknown" },
      { correlated: true, attempt, replay: false },
      { correlated: true, attempt, replay: true },
    ])
    await advance(TEN_MINUTES + 1)
    expect(report(state)).toEqual({ correlated: false, reason: "expired" })
  })

  test("is not offered by a build without settings, nor is a refresh", async () => {
    const { run, session } = makeTestSession({ configValid: false })
    expect((await run(Effect.flip(session.beginLogin({ provider: "google" }))))._tag).toBe("NoAuth0ConfigError")
    // Nobody is signed in either, but the settings are checked before the refresh token, so the
    // reason is `no_config`.
    expect(await run(session.requestToken())).toEqual({ token: null, reason: "no_config" })
  })
})

describe("an expired token", () => {
  const setUpExpired = async (answer = granted()) => {
    const world = makeTestSession()
    await world.signIn({}, answer)
    await world.advance(TOKEN_LIFE_MS)
    // Emptied in place, because the session's callbacks write to this same array. Tests then see
    // only what happens after the expiry.
    world.pushes.length = 0
    world.identity.sent.length = 0
    return world
  }

  test("is not handed out, but still names the user for the outboxes", async () => {
    const { session } = await setUpExpired()
    expect([session.getToken(), session.currentUserId(), session.heldUserId()]).toEqual([null, null, "mara"])
  })

  test("is refreshed once for all callers, even if the first is interrupted", async () => {
    const { advance, identity, pushes, run, runFork, session } = await setUpExpired()
    const answer = Promise.withResolvers<Response>()
    identity.reply(answer.promise)
    // The timeout interrupts this caller after 10 ms, while the answer is still outstanding. The
    // refresh runs in its own fiber and goes on, and the two later callers join it; even
    // `forceRefresh` doesn't start a second one.
    runFork(Effect.timeoutOption(session.requestToken(), 10))
    await advance(10)
    const asked = [run(session.requestToken({ forceRefresh: true })), run(session.requestTokenForRenderer("r1"))]
    answer.resolve(granted("mara", 1))
    const token = accessTokenOf("mara", 1)
    expect([(await Promise.all(asked))[0], pushes]).toEqual([{ token }, [{ token, requestId: "r1" }]])
    expect(identity.sent).toHaveLength(1)
  })

  test.each([
    ["a permanent rejection", granted(), [SIGNED_OUT, { ...SIGNED_OUT, requestId: "r1" }], refusal("invalid_grant")],
    [
      "a missing refresh token",
      granted("mara", 0, null),
      [SIGNED_OUT, { ...SIGNED_OUT, requestId: "r1" }],
      refusal(""),
    ],
    ["a temporary failure", granted(), [{ status: "unavailable", requestId: "r1" }], refusal("busy")],
  ])("that can't be refreshed because of %s", async (_, login, expected, answer) => {
    const { identity, pushes, run, session } = await setUpExpired(login)
    identity.reply(answer)
    // A session that ends pushes its state change before the page's answer, since the refresh
    // finishes first. Without a refresh token no request is made and the queued answer stays
    // unused. A temporary failure keeps the session, so the page hears only `unavailable`.
    await run(session.requestTokenForRenderer("r1"))
    expect(pushes).toEqual(expected)
  })

  test("isn't refreshed once the app quits, and its user stays signed in", async () => {
    const { identity, pushes, run, session } = await setUpExpired()
    identity.reply(refusal("invalid_grant"))
    // The queued rejection would end the session if it were fetched. After the stop, a refresh
    // returns `transient` before it sends anything, and that reason doesn't sign the user out.
    await run(session.stopRefreshing)
    expect(await run(session.requestToken())).toEqual({ token: null, reason: "transient" })
    expect([identity.sent, pushes]).toEqual([[], []])
  })

  test("keeps its refresh token when the answer brings none, but never passes it to another user", async () => {
    const { identity, run, session, signIn } = await setUpExpired()
    const refresh = () => run(session.requestToken({ forceRefresh: true }))
    // Neither answer brings a refresh token. The second request must therefore repeat `refresh-0`,
    // which came with the login and was carried over by the first refresh.
    identity.reply(granted("mara", 1, null), granted("mara", 2, null))
    await refresh()
    await refresh()
    expect(identity.sent[1]?.body).toContain("refresh_token=refresh-0")
    await signIn({}, granted("idris", 3, null))
    expect(await refresh()).toEqual({ token: null, reason: "no_refresh_token" })
  })

  test("whose refresh ends after a sign-out doesn't sign the user in again", async () => {
    const { advance, identity, pushes, run, runFork, session } = await setUpExpired()
    const answer = Promise.withResolvers<Response>()
    identity.reply(answer.promise)
    runFork(session.requestTokenForRenderer("r1"))
    await advance(0)
    // The refresh's answer is still outstanding here. This completes because the sign-out
    // interrupts the refresh, which frees the lock.
    await run(session.clear())
    answer.resolve(granted("mara", 1))
    await advance(0)
    expect(pushes).toEqual(expect.arrayContaining([SIGNED_OUT, { status: "unavailable", requestId: "r1" }]))
    expect(session.getSessionStatus()).toBe("unauthenticated")
    expect(identity.sent[1]).toMatchObject({ url: "https://id.test/oauth/revoke" })
  })
})

test("a new token that is refused is replaced after a minute, the next after two, but that of another user after one", async () => {
  const { advance, identity, run, session, signIn } = makeTestSession()
  /** The backend refuses the token at these times after its arrival. Returns whether that replaced it. */
  const refuseAt = async (...times: ReadonlyArray<number>) => {
    const refused = session.getToken()!
    identity.reply(granted(session.heldUserId()!, identity.sent.length))
    const replaced: Array<boolean> = []
    for (const [index, time] of times.entries()) {
      // The times count from the token's arrival, so each step advances by the difference: 59,999
      // ms, then 1 ms.
      await advance(time - (times[index - 1] ?? 0))
      replaced.push((await run(session.requestToken({ refused }))).token !== refused)
    }
    return replaced
  }
  await signIn()
  expect(await refuseAt(59_999, 60_000)).toEqual([false, true])
  // The three rounds take 60, 120 and 60 seconds, 240 in total and less than a token's life of
  // 300, so a replacement is due to the refusal and not to an expiry.
  expect(await refuseAt(119_999, 120_000)).toEqual([false, true])
  // Notes a refusal of mara's newest token right before the user changes. The login of idris
  // starts a new count, so the wait is one minute again.
  await run(session.requestToken({ refused: session.getToken()! }))
  await signIn({}, granted("idris"))
  expect(await refuseAt(59_999, 60_000)).toEqual([false, true])
})

test("a sign-out waits for an exchange, and a page that asked meanwhile gets no token", async () => {
  const { advance, begin, identity, pushes, runFork, session, signIn } = makeTestSession()
  await signIn()
  const answer = Promise.withResolvers<Response>()
  identity.reply(answer.promise)
  // The three need the same lock and get it in the order they are forked. The page's request
  // starts with mara's valid token in hand, but it pushes its answer only after the sign-out, and
  // checks then that a session still exists.
  runFork(session.onAuthCode("code", await begin()))
  runFork(session.clear())
  runFork(session.requestTokenForRenderer("r1"))
  answer.resolve(granted("idris"))
  await advance(0)
  expect(pushes.slice(1)).toEqual([{ status: "authenticated" }, SIGNED_OUT, { ...SIGNED_OUT, requestId: "r1" }])
})

test("a sign-out without a session notifies nobody", async () => {
  const { identity, logs, pushes, run, session } = makeTestSession()
  session.subscribe((token) => pushes.push(token))
  await run(session.clear())
  expect([pushes, logs, identity.sent]).toEqual([[], [], []])
})

test("a store that fails is reported, and the session works from memory", async () => {
  const store: AuthTokenStore = {
    load: () => ({ kind: "failed", reason: "decrypt_failed" }),
    persist: () => ({ kind: "failed", reason: "encryption_unavailable" }),
    clear: () => {},
  }
  const { diagnostics, session, signIn } = makeTestSession({ store })
  session.hydrate()
  expect(session.getSessionStatus()).toBe("unauthenticated")
  await signIn()
  expect(diagnostics.filter(({ reason }) => reason)).toEqual([
    { stage: "session_restore_failed", reason: "decrypt_failed" },
    { stage: "token_persist_failed", reason: "encryption_unavailable" },
  ])
  expect(session.currentUserId()).toBe("mara")
})

test("the development token survives a forced refresh, but not a sign-out", async () => {
  const { identity, run, session } = makeTestSession({ store: makeHermeticAuthTokenStore("dev"), hermetic: true })
  // In hermetic mode a refresh loads the token from the store again, so it works without `hydrate`
  // and without a request. After the sign-out has cleared the store, the next load finds nothing.
  expect(await run(session.requestToken({ forceRefresh: true }))).toEqual({ token: "dev" })
  await run(session.clear())
  expect([await run(session.requestToken()), identity.sent]).toEqual([{ token: null, reason: "no_refresh_token" }, []])
})
