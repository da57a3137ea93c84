// @vitest-environment happy-dom
import { expect, test, vi } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { type AnalyticsLibrary, makeAnalyticsClient, toUserProperties } from "./analytics-client.ts"
import type { PagePlugins } from "./page-plugins.ts"

const setUp = (plugins: PagePlugins = {}) => {
  const calls: Array<ReadonlyArray<unknown>> = []
  const library = {
    init: (key: string, { serverUrl }: { serverUrl: string }) => {
      calls.push(["init", key, serverUrl])
      return { promise: Promise.resolve() }
    },
    add: ({ name }: { name: string }) => ({ promise: Promise.resolve(calls.push(["add", name])) }),
    track: (...event: Array<unknown>) => calls.push(event),
    flush: () => calls.push(["flush"]),
    getSessionId: () => 42,
    getDeviceId: () => "device",
  }
  const loadLibrary = vi.fn<() => Promise<AnalyticsLibrary>>(async () => library as unknown as AnalyticsLibrary)
  return { calls, loadLibrary, analytics: makeAnalyticsClient({ apiKey: "key", loadLibrary, plugins }) }
}

test("nothing loads before the first event; then everything is sent in order, with the common properties on top", async () => {
  const { analytics, calls, loadLibrary } = setUp()
  analytics.flush()
  expect(loadLibrary).not.toHaveBeenCalled()
  analytics.trackEvent("clicked", { client_platform: "mine", count: 1 })
  analytics.page("/home", {})
  analytics.flush()
  const common = { orvo_version: "unknown", client_platform: "web" }
  await expect
    .poll(() => calls)
    .toEqual([
      ["init", "key", "/amplitude"],
      ["clicked", { count: 1, ...common }],
      ["app.page.view", { route: "/home", ...common }],
      ["flush"],
    ])
})

test("requests carry the same temporary ids until the library has its own", async () => {
  const { analytics } = setUp()
  expect(analytics.getCorrelationHeaders()).toEqual(analytics.getCorrelationHeaders())
  await expect
    .poll(analytics.getCorrelationHeaders)
    .toEqual({ "X-Amplitude-Session-Id": "42", "X-Amplitude-Device-Id": "device" })
})

test("a library that can't be loaded is logged once, and later events don't fail", async () => {
  const errors = recordConsole("error")
  const analytics = makeAnalyticsClient({ apiKey: "key", loadLibrary: () => Promise.reject("blocked") })
  analytics.trackEvent("one")
  analytics.identify("mara", {})
  await expect.poll(() => errors).toEqual([["[instrumentation] init failed", "blocked"]])
})

test("a plugin that can't be loaded is logged by its name and delays neither the other plugin nor the events", async () => {
  const errors = recordConsole("error")
  const { analytics, calls } = setUp({
    replay: () => Promise.reject("blocked"),
    guides: async () => ({ name: "guides" }),
  })
  analytics.trackEvent("clicked")
  await expect.poll(() => errors).toEqual([["[instrumentation] replay failed", "blocked"]])
  expect(calls).toContainEqual(["add", "guides"])
  expect(calls).toContainEqual(["clicked", expect.anything()])
})

test("a profile is sent with its known values, including zero, but without an empty version", () => {
  expect(toUserProperties({ shellVersion: "", daysActive: 0, signupDate: new Date(0), email: "a@b.example" })).toEqual([
    ["email", "a@b.example"],
    ["signup_date", "1970-01-01T00:00:00.000Z"],
    ["days_active", 0],
  ])
})
