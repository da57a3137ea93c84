// @vitest-environment happy-dom
import { Effect, Schema } from "effect"
import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { getDesktopBridge, openDesktopSettingsSection } from "./desktop-bridge-client.ts"
import { installDesktop, recordConsole } from "#testing/page.ts"

/**
 * Serves as the expected shape of both the answers and the pushes in these tests.
 */
const Snapshot = Schema.Struct({ platform: Schema.String })
const start = () => getDesktopBridge().invoke(IpcChannel.CaptureStart, { startContext: { kind: "home" } }, Snapshot)
/**
 * `Effect.flip` makes the failure the result, so a request that unexpectedly succeeds rejects here
 * and fails the test.
 */
const failureText = async () => (await Effect.runPromise(Effect.flip(start()))).message

test("in a browser every request fails with the same message, and `runBridgeInvoke` only logs it", async () => {
  const warnings = recordConsole("warn")
  expect(getDesktopBridge().isAvailable).toBe(false)
  expect(await failureText()).toBe(
    'Desktop bridge unavailable: cannot invoke "capture:start" outside the desktop shell',
  )
  // Nothing is awaited before the check: outside the desktop app the request fails without an
  // asynchronous step.
  openDesktopSettingsSection({ section: "skills" })
  expect(warnings.map(([text]) => text)).toEqual(["Desktop bridge invoke failed"])
})

test("a request leaves when it is run, and its answer comes back decoded", async () => {
  // `extra` isn't in the schema, so decoding leaves it out of the result.
  const { sent } = installDesktop(() => ({ platform: "darwin", extra: 1 }))
  // This only builds the Effect. The message is sent by `runPromise` below, which is why `sent` is
  // still empty in between.
  const request = start()
  expect(sent).toEqual([])
  expect(await Effect.runPromise(request)).toEqual({ platform: "darwin" })
})

// A rejected call, an answer without the field and an answer that is no object. The last has no
// field to name, so its path reads `<root>`.
test.each([
  [() => Promise.reject(new Error("no handler")), 'invoke "capture:start" failed: Error: no handler'],
  [() => ({}), 'invoke "capture:start" response failed validation: platform: Missing'],
  [() => 7, 'invoke "capture:start" response failed validation: <root>: Type'],
])("failure %#", async (answer, text) => {
  installDesktop(answer)
  expect(await failureText()).toBe(text)
})

test("a malformed push is dropped and the next one delivered", () => {
  const warnings = recordConsole("warn")
  const { push } = installDesktop()
  const heard: Array<unknown> = []
  const unsubscribe = getDesktopBridge().on(IpcChannel.UpdateReady, Snapshot, (value) => heard.push(value))
  push(IpcChannel.UpdateReady, { platform: 1 })
  push(IpcChannel.UpdateReady, { platform: "win32" })
  // The push after this is well formed, so only the removed listener can explain why "late" isn't
  // heard.
  unsubscribe()
  push(IpcChannel.UpdateReady, { platform: "late" })
  expect(heard).toEqual([{ platform: "win32" }])
  expect(warnings).toEqual([['Dropped malformed "update:ready" push payload', { issues: "platform: Type" }]])
})
