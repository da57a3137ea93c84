// @vitest-environment happy-dom
import { Effect } from "effect"
import { beforeEach, afterEach, expect, test } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { configurePage, installDesktop } from "#testing/page.ts"
import { makeDesktopAuthAdapter } from "./desktop-auth-adapter.ts"
import { isEvalBypassEnabled, readEvalBypassConfig } from "./eval-bypass.ts"
import { getAuthAdapter, replaceAuthAdapter } from "./get-auth-adapter.ts"

beforeEach(() => replaceAuthAdapter(undefined))
afterEach(() => replaceAuthAdapter(undefined))

const SECRET = "s".repeat(32)
const TEST_BUILD = { AUTH_FAKE: "1", ENVIRONMENT: "local", AUTH_FAKE_USER_ID: "mara", AUTH_FAKE_SECRET: SECRET }

test("a page keeps the adapter that it chose first", () => {
  const first = getAuthAdapter()
  installDesktop()
  expect(getAuthAdapter()).toBe(first)
  replaceAuthAdapter(undefined)
  expect(getAuthAdapter()).toBe(makeDesktopAuthAdapter())
})

test("the test identity wins inside the desktop app, signs out, and signs in again", async () => {
  configurePage(TEST_BUILD)
  installDesktop()
  const adapter = getAuthAdapter()
  await Effect.runPromise(adapter.logout())
  await expect(Effect.runPromise(adapter.getAccessToken())).rejects.toThrow("no active session")
  await Effect.runPromise(adapter.loginWithGoogle())
  expect(await Effect.runPromise(adapter.getAccessToken())).toBe(`eval-bypass:mara:${SECRET}`)
})

test.each([
  [{ ENVIRONMENT: "" }, "never run in production"],
  [{ ENVIRONMENT: "staging" }, "never run in production"],
  [{ AUTH_FAKE_SECRET: SECRET.slice(1) }, "at least 32"],
  [{ AUTH_FAKE_USER_ID: "a:b" }, "colon"],
  [{ AUTH_FAKE_USER_ID: "" }, "missing or empty"],
])("the test identity is refused with %j", (change, message) => {
  const events = recordAnalytics()
  configurePage({ ...TEST_BUILD, ...change })
  expect(getAuthAdapter).toThrow(message)
  expect(events).toEqual([])
})

test.each([
  [{}, true],
  [{ ENVIRONMENT: "production" }, false],
  [{ NODE_ENV: "production" }, false],
  [{ EVAL_AUTH_BYPASS: "true" }, false],
  [{ EVAL_AUTH_BYPASS_SECRET: SECRET.slice(1) }, false],
])("a server with %j takes test tokens: %s", (change, isOpen) => {
  const env = { ENVIRONMENT: "ephemeral", EVAL_AUTH_BYPASS: "1", EVAL_AUTH_BYPASS_SECRET: SECRET, ...change }
  expect(isEvalBypassEnabled(readEvalBypassConfig(env))).toBe(isOpen)
})
