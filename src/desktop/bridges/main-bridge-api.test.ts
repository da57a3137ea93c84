import { expect, test, vi } from "vitest"
import type { BridgeMessages } from "./bridge-messages.ts"
import { makeMainBridge, readPackagedMarker } from "./main-bridge-api.ts"

const setUp = () => {
  const messages = {
    invoke: vi.fn<BridgeMessages["invoke"]>(async () => "answer"),
    listen: vi.fn<BridgeMessages["listen"]>(() => () => {}),
  }
  return { messages, bridge: makeMainBridge(messages, { argv: [], appVersion: "", shellVersion: "45" }) }
}

const AUTH = "Invoking auth channels directly is not allowed. Use named auth functions instead."

test.each([
  ["fs:read", "Unknown IPC channel: fs:read"],
  ["auth:steal", "Unknown IPC channel: auth:steal"],
  ["auth:token-request", AUTH],
  ["auth:token-ready", AUTH],
])("a page can neither send nor listen on %s", (channel, message) => {
  const { bridge, messages } = setUp()
  expect(() => bridge.invoke(channel, {})).toThrow(message)
  expect(() => bridge.on(channel, () => {})).toThrow(message)
  expect(messages.invoke).not.toHaveBeenCalled()
  expect(messages.listen).not.toHaveBeenCalled()
})

test("open channels and the named sign-in functions pass payloads through", async () => {
  const { bridge, messages } = setUp()
  expect(await bridge.invoke("capture:start", { a: 1 })).toBe("answer")
  await bridge.auth.requestToken("r1")
  expect(messages.invoke.mock.calls).toEqual([
    ["capture:start", { a: 1 }],
    ["auth:token-request", { requestId: "r1" }],
  ])
  expect(bridge.appVersion).toBe("0.0.0")
})

test.each([
  [[], true],
  [["--orvo-is-packaged=true"], true],
  [["--orvo-is-packaged=false", "--orvo-is-packaged=true"], false],
  [["--orvo-is-packaged=TRUE"], false],
])("page arguments %j mean packaged: %s", (argv, expected) => {
  expect(readPackagedMarker(argv)).toBe(expected)
})
