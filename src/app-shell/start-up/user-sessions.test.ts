// @vitest-environment happy-dom
import { Effect, Schema } from "effect"
import { AsyncResult, Atom, type AtomRegistry } from "effect/reactivity"
import { expect, onTestFinished, test, vi } from "vitest"
import { IDRIS, MARA } from "#local/backend/world.ts"
import { signInWith } from "#testing/auth-adapter.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { stopClock } from "#testing/time.ts"
import { authErrorAtom, isSigningOutAtom, logoutAtom } from "#web/account/auth-actions.ts"
import { currentUserAtom, reloadCurrentUser, userOf } from "#web/account/current-user.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { Auth0SdkError } from "#web/base/auth/auth-adapter.ts"
import { setDesktopCalendarConnected, wantsCalendarScope } from "#web/base/auth/calendar-consent.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { currentUserSession, runInSession } from "#web/base/auth/user-session.ts"
import { claimUserStorage, storedValue } from "#web/base/storage/persisted-atom.ts"
import { runUserSessions } from "./user-sessions.ts"

const ME = "/api/v1/auth/me"
const id = crypto.randomUUID()
const PIN = `/api/v1/threads/${id}/pin`

const noteAtom = Atom.keepAlive(Atom.make("nothing"))
const storedDraft = storedValue({ key: "draft", schema: Schema.String, perUser: true })
const pin = () => ApiClient.mutation(ThreadNavGroup, "pinThread")({ path: { id } })

interface Options {
  readonly onUnmount?: () => void
  /** A JWT, or an opaque token. */
  readonly tokenOf?: "accessTokenOf" | "tokenOf"
}

/** Mara is signed in, with something of hers in an atom and in storage. */
const start = async ({ onUnmount = () => {}, tokenOf = "accessTokenOf" }: Options = {}) => {
  const backend = await connectToLocalBackend()
  signInWith(backend[tokenOf](MARA.id))
  const registries: Array<AtomRegistry.AtomRegistry> = []
  const onSignedOut = vi.fn<() => void>()
  const onReplacedElsewhere = vi.fn<() => void>()
  const onSignedInElsewhere = vi.fn<() => void>()
  const mount = (registry: AtomRegistry.AtomRegistry) => (registries.push(registry) === 1 ? onUnmount : () => {})
  onTestFinished(runUserSessions({ mount, onReplacedElsewhere, onSignedInElsewhere, onSignedOut }))
  onTestFinished(() => [localStorage, sessionStorage].forEach((storage) => storage.clear()))

  const registry = () => registries.at(-1)!
  const untilUser = (userId: string | undefined) =>
    vi.waitUntil(() => !currentUserSession().hasEnded() && userOf(registry().get(currentUserAtom))?.id === userId)
  await untilUser(MARA.id)
  registry().set(noteAtom, "Mara's")
  storedDraft.write("Mara's")
  const leftOver = () => [registry().get(noteAtom), storedDraft.read()]
  return {
    ...backend,
    registries,
    registry,
    onReplacedElsewhere,
    onSignedInElsewhere,
    onSignedOut,
    untilUser,
    leftOver,
  }
}

test("a refresh of the same user keeps the session, and a sign-out leaves only the sign-in error", async () => {
  const { leftOver, onSignedOut, registries, registry, untilUser } = await start()
  await reloadCurrentUser(registry())
  expect(leftOver()).toEqual(["Mara's", "Mara's"])

  registry().set(authErrorAtom, "No way")
  setDesktopCalendarConnected(true)
  registry().mount(logoutAtom)
  registry().set(logoutAtom, undefined)
  await untilUser(undefined)
  expect([...leftOver(), registry().get(authErrorAtom)]).toEqual(["nothing", null, "No way"])
  expect(onSignedOut).toHaveBeenCalledOnce()
  expect(wantsCalendarScope("google")).toBe(true)
  expect(() => registries[0]!.get(noteAtom)).toThrow("disposed")
})

test("the user's storage is empty before the browser leaves, and a failed sign-out isn't marked as one", async () => {
  const { registry } = await start()
  const drafts: Array<unknown> = []
  const logout = vi.spyOn(getAuthAdapter(), "logout").mockImplementation(() => {
    drafts.push(storedDraft.read())
    return Effect.die("The main process is gone")
  })
  onTestFinished(() => logout.mockRestore())
  registry().mount(logoutAtom)
  registry().set(logoutAtom, undefined)
  await expect.poll(() => AsyncResult.isFailure(registry().get(logoutAtom))).toBe(true)
  expect([drafts, registry().get(isSigningOutAtom)]).toEqual([[null], false])
})

test.each([
  ["the token's subject", "accessTokenOf"],
  ["the backend's answer", "tokenOf"],
] as const)("another user, known by %s, finds nothing of the last", async (_, tokenOf) => {
  const app = await start({ tokenOf })
  signInWith(app[tokenOf](IDRIS.id))
  app.registry().refresh(currentUserAtom)
  await app.untilUser(IDRIS.id)
  expect(app.leftOver()).toEqual(["nothing", null])
})

test("a tab forgets the last user's values although the next one signed in through another tab", async () => {
  const app = await start()
  const tabDraft = storedValue({ key: "draft", schema: Schema.String, area: "session", perUser: true })
  tabDraft.write("Mara's")
  localStorage.setItem("orvo.storage-owner", IDRIS.id)
  storedDraft.write("Idris's")

  signInWith(app.accessTokenOf(IDRIS.id))
  app.registry().refresh(currentUserAtom)
  await app.untilUser(IDRIS.id)
  expect([tabDraft.read(), storedDraft.read()]).toEqual([null, "Idris's"])
})

const claimInAnotherTab = (newValue: string) =>
  window.dispatchEvent(new StorageEvent("storage", { key: "orvo.storage-owner", newValue }))

test("a tab learns that its user signed out in another tab, or was replaced there", async () => {
  const { onReplacedElsewhere } = await start()
  const claimedBy = (userId: string) => {
    claimInAnotherTab(userId)
    return onReplacedElsewhere.mock.calls.length
  }
  expect([MARA.id, "", IDRIS.id].map(claimedBy)).toEqual([0, 1, 2])
})

test.each([
  ["login_required", "", null],
  ["network_error", MARA.id, "Mara's"],
])(
  "the page after a sign-out, where a token fails with %s, leaves the storage to '%s'",
  async (refreshFailureCode, owner, draft) => {
    const advance = stopClock()
    window.history.replaceState(null, "", "/logout")
    onTestFinished(() => [localStorage, sessionStorage].forEach((storage) => storage.clear()))
    onTestFinished(() => window.history.replaceState(null, "", "/"))
    claimUserStorage(MARA.id)
    storedDraft.write("Mara's")

    signInWith("", { getAccessToken: () => Effect.die(new Auth0SdkError({ reason: "No token", refreshFailureCode })) })
    const ignore = () => {}
    onTestFinished(
      runUserSessions({
        mount: () => ignore,
        onReplacedElsewhere: ignore,
        onSignedInElsewhere: ignore,
        onSignedOut: ignore,
      }),
    )
    await advance(5000)
    expect([localStorage.getItem("orvo.storage-owner"), storedDraft.read()]).toEqual([owner, draft])
  },
)

test("a page that Back restores after a sign-out learns of it", async () => {
  const { onReplacedElsewhere } = await start()
  const restore = () => {
    window.dispatchEvent(Object.assign(new Event("pageshow"), { persisted: true }))
    return onReplacedElsewhere.mock.calls.length
  }
  const before = restore()
  localStorage.setItem("orvo.storage-owner", "")
  expect([before, restore()]).toEqual([0, 1])
})

test("a tab without a user learns of a sign-in in another tab, but not of a sign-out", async () => {
  const { controls, onSignedInElsewhere, registry, untilUser } = await start()
  controls.addFault({ path: ME, refuse: { status: 200 } })
  registry().refresh(currentUserAtom)
  await untilUser(undefined)
  const claimedBy = (userId: string) => {
    claimInAnotherTab(userId)
    return onSignedInElsewhere.mock.calls.length
  }
  expect(["", MARA.id].map(claimedBy)).toEqual([0, 1])
})

test("a session survives a network and a backend that are unavailable for a few seconds", async () => {
  const { accessTokenOf, controls, leftOver, registry } = await start()
  const noNetwork = Effect.die(new Auth0SdkError({ reason: "No token", refreshFailureCode: "network_error" }))
  const tokens = [noNetwork, Effect.succeed(accessTokenOf(MARA.id)), Effect.succeed(accessTokenOf(MARA.id))]
  signInWith("", { getAccessToken: () => tokens.shift()! })
  controls.addFault({ path: ME, refuse: { status: 502 } })
  expect(userOf(await reloadCurrentUser(registry()))?.id).toBe(MARA.id)
  expect(leftOver()).toEqual(["Mara's", "Mara's"])
})

test("a failed read of the user ends the session once, isn't repeated, and keeps the user's storage", async () => {
  const { controls, leftOver, onSignedOut, registries, registry, untilUser } = await start()
  controls.addFault({ path: ME, refuse: { status: 200 }, times: 2 })
  registry().refresh(currentUserAtom)
  await untilUser(undefined)
  expect(AsyncResult.value(registry().get(currentUserAtom))._tag).toBe("None")
  expect(registry().get(currentUserAtom).waiting).toBe(false)

  await reloadCurrentUser(registry())
  expect(userOf(await reloadCurrentUser(registry()))?.id).toBe(MARA.id)
  expect([registries.length, controls.requestsTo(ME).length]).toEqual([2, 4])
  expect(leftOver()).toEqual(["nothing", "Mara's"])
  expect(onSignedOut).not.toHaveBeenCalled()
})

test("no queued write of one user is sent with the next user's token", async () => {
  const { accessTokenOf, controls, untilUser } = await start({ onUnmount: () => queueMicrotask(() => void pin()) })
  const answer = controls.hold({ path: PIN })
  const queued = pin().catch(pin)
  const delayed = runInSession(
    Effect.andThen(
      Effect.promise(() => untilUser(IDRIS.id)),
      ApiClient.call(ThreadNavGroup, "pinThread", { path: { id } }),
    ),
  )
  await vi.waitUntil(() => controls.requestsTo(PIN).length === 1, { interval: 1 })

  signInWith(accessTokenOf(IDRIS.id))
  const unaware = pin()
  await untilUser(IDRIS.id)
  answer()
  const later = new Promise((resolve) => setTimeout(resolve, 200, "none settled"))
  expect(await Promise.race([queued, delayed, unaware, later])).toBe("none settled")
  expect(controls.requestsTo(PIN)).toHaveLength(1)
})
