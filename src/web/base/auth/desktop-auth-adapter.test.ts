// @vitest-environment happy-dom
import { Effect, Fiber, Logger } from "effect"
import { TestClock } from "effect/testing"
import { afterEach, expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { installDesktop, recordConsole } from "#testing/page.ts"
import { setDesktopCalendarConnected } from "./calendar-consent.ts"
import { makeDesktopAuthAdapter, pullDesktopAuthToken } from "./desktop-auth-adapter.ts"

afterEach(() => localStorage.clear())

const adapter = makeDesktopAuthAdapter()

/** A main process that answers each token request with these pushes. */
const pushing = (pushes: (requestId: string) => ReadonlyArray<unknown>) => {
  const desktop = installDesktop((_channel, payload) => {
    for (const push of pushes((payload as { requestId: string }).requestId))
      desktop.push(IpcChannel.AuthTokenReady, push)
  })
  return desktop
}

test("a pull takes the push that carries its own id, and stops listening", async () => {
  const desktop = pushing((requestId) => [
    { requestId: "another", token: "theirs" },
    "junk",
    { requestId, token: "mine" },
  ])
  expect(await Effect.runPromise(adapter.getAccessToken())).toBe("mine")
  expect(desktop.listenerCount()).toBe(0)
})

test.each([
  ["unauthenticated", false],
  ["unavailable", true],
])("%s gives no token; signed in: %s", async (status, isAuthenticated) => {
  pushing((requestId) => [{ requestId, status }])
  expect(await Effect.runPromise(adapter.isAuthenticated())).toBe(isAuthenticated)
  await expect(Effect.runPromise(adapter.getAccessToken())).rejects.toThrow(`No access token available (${status})`)
})

const refuse = () => {
  throw new Error("refused")
}

test.each([
  { pushes: () => [], warning: "Timed out waiting for the main-process auth token push" },
  { pushes: () => ["junk"], warning: "Dropped malformed auth token push; no valid token within bound" },
  { pushes: refuse, warning: "Auth token request invoke rejected; no token pushed" },
])("$warning", ({ pushes, warning }) =>
  Effect.gen(function* () {
    const desktop = pushing(pushes)
    const logged: Array<unknown> = []
    const logger = Logger.layer([Logger.make(({ message }) => void logged.push(message))])
    const pull = yield* Effect.forkChild(Effect.provide(pullDesktopAuthToken(), logger))
    yield* TestClock.adjust(5000)
    expect(yield* Fiber.join(pull)).toEqual({ status: "unavailable" })
    expect(logged).toEqual([[warning]])
    expect(desktop.listenerCount()).toBe(0)
  }).pipe(Effect.provide(TestClock.layer()), Effect.runPromise),
)

test("with a connected calendar only Microsoft is asked for it again; a bridge that rejects doesn't fail the sign-in", async () => {
  recordConsole("log")
  const { sent } = installDesktop(refuse)
  setDesktopCalendarConnected(true)
  await Effect.runPromise(adapter.loginWithGoogle("/home"))
  await Effect.runPromise(adapter.loginWithMicrosoft({ connection: "ignored" }))
  expect(sent.map(([, payload]) => payload)).toEqual([
    { provider: "google", returnTo: "/home" },
    { provider: "microsoft", connectionScope: "Calendars.Read" },
  ])
})
