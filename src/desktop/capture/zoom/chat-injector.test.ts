/*
 * Runs the chat injector against a fake native module whose answers are scripted per test. The
 * fake goes through the addon loader and the bindings, so a test covers the path from
 * `injectNotification` down to the module call. Tests compare the outcome with the recorded calls,
 * which show whether the module was reached and whether a call was cancelled.
 */
import { expect, test } from "vitest"
import { RECORDING_CONSENT_MESSAGE } from "../consent/disclosure-texts.ts"
import { loadNativeChatInjectionAddon } from "../native/chat-injection-addon.ts"
import { answering, HANGS, loaderOf } from "../native/native-modules.fixture.ts"
import { makeLocalSdk } from "../sdk/local-sdk.fixture.ts"
import { makeChatInjectionBindings } from "./chat-injection-bindings.ts"
import { makeChatInjector } from "./chat-injector.ts"

/**
 * `inject` is an effect for a "zoom" call that does nothing until a test runs it, so one setup can
 * run it twice.
 */
const setUp = (
  answers: ReadonlyArray<unknown>,
  { diagnostics = "panel 2" as unknown, granted = true, message = RECORDING_CONSENT_MESSAGE, platform = "darwin" } = {},
) => {
  const module = {
    injectChat: answering(...answers),
    lastDiagnostics: answering(diagnostics),
    cancelInjection: answering(HANGS),
  }
  const { addon } = loadNativeChatInjectionAddon(platform, loaderOf({ "orvo_chat_injection.node": module }))
  const bindings = makeChatInjectionBindings({ platform, ...addon })
  const injector = makeChatInjector({ bindings, message, permissions: { isGranted: () => granted } })
  return { ...makeLocalSdk(), ...module, injector, inject: injector.injectNotification("zoom") }
}

test("types the notice into the platform's Zoom app", async () => {
  const { inject, injectChat, logs, resultOf } = setUp(["ok"], { platform: "win32" })
  expect(await resultOf(inject)).toBe("verified")
  expect([injectChat.calls, logs]).toEqual([[["Zoom.exe", RECORDING_CONSENT_MESSAGE]], []])
})

// In the second row reading the diagnostics throws. The outcome stays "unverified", and the log
// line just lacks the diagnostics.
test.each([
  ["panel 2", { result: "ok-unverified", diagnostics: "panel 2" }],
  [new Error("gone"), { result: "ok-unverified" }],
])("a notice that was sent but not found is unverified, whatever the diagnostics say", async (diagnostics, logged) => {
  const { inject, logs, resultOf } = setUp(["ok-unverified"], { diagnostics })
  expect(await resultOf(inject)).toBe("unverified")
  expect(logs.map(({ annotations }) => annotations)).toEqual([logged])
})

// The first three refusals come from the injector's own checks. The injector doesn't look at the
// message, so the blank one is refused further down, in the bindings, but still before
// `injectChat`.
test.each([
  ["teams", {}, "platform_unsupported"],
  ["zoom", { platform: "linux" }, "platform_unsupported"],
  ["zoom", { granted: false }, "accessibility_denied"],
  ["zoom", { message: " \n" }, "empty_message"],
])("a %s call with %j is refused without the module: %s", async (meetingPlatform, options, reason) => {
  const { injectChat, injector, resultOf } = setUp(["ok"], options)
  expect(await resultOf(injector.injectNotification(meetingPlatform))).toMatchObject({ reason, transient: false })
  expect(injectChat.calls).toEqual([])
})

// "OK" in capitals isn't the known answer "ok", so it counts as a failure. A call that has
// answered leaves nothing to cancel.
test.each([
  ["composer-not-ready", { reason: "chat_not_open", transient: true }],
  ["timed-out", { reason: "injection_error", transient: true }],
  ["busy", { reason: "injection_in_flight", transient: false }],
  ["injection-failed", { reason: "injection_error", transient: false }],
  ["OK", { message: expect.stringMatching(/^Zoom chat injection failed: /), transient: false }],
  [new Error("crashed"), { message: "Zoom chat injection failed: crashed", reason: "injection_error" }],
])("the answer %s fails, and is transient only if nothing was typed", async (answer, error) => {
  const { cancelInjection, inject, resultOf } = setUp([answer])
  expect(await resultOf(inject)).toMatchObject(error)
  expect(cancelInjection.calls).toEqual([])
})

// The second call waits for the first, and its thirty seconds begin when its turn comes. The first
// times out at 30,000 ms and the second starts then, so at 59,999 ms the second is still pending.
// The timeout makes one cancel call and the interruption makes the other.
test("one injection runs at a time, for thirty seconds of its own, and is cancelled when nobody waits", async () => {
  const { advance, begin, cancelInjection, inject, injectChat } = setUp([HANGS])
  const [first, second] = [begin(inject), begin(inject)]
  await advance(29_999)
  expect(injectChat.calls).toHaveLength(1)
  await advance(30_000)
  expect([first.result, second.result]).toMatchObject([
    { message: "Zoom chat injection timed out after 30s" },
    "pending",
  ])
  expect([injectChat.calls.length, cancelInjection.calls.length]).toEqual([2, 1])
  second.interrupt()
  await advance(0)
  expect(cancelInjection.calls).toHaveLength(2)
})
