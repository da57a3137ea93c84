import { Effect } from "effect"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { nativeModuleLoader } from "../../platform/native-module-loader.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { loadNativeChatInjectionAddon } from "./chat-injection-addon.ts"
import { answering, loaderOf } from "./native-modules.fixture.ts"
import { loadNativePermissionsAddon } from "./permissions-addon.ts"
import { loadNativeZoomMeetingIdentityAddon } from "./zoom-meeting-identity-addon.ts"

const CHAT = "orvo_chat_injection.node"
const IDENTITY = "orvo_zoom_meeting_identity.node"
const PERMISSIONS = "orvo_permissions.node"
const NOT_ASKED = { isScreenRecordingGranted: () => false, askForScreenRecording: Effect.void }
const { flip, runPromise: run } = Effect

test("a module that hangs fails the query instead of holding up what waits for it", async () => {
  const { advance, run: runTimed } = makeTestRuntime()
  const hanging = () => new Promise(() => {})
  const names = ["getNotificationStatus", "requestNotificationAuth", "getScreenRecordingStatus"]
  const module = Object.fromEntries([...names, "requestScreenRecordingAccess"].map((name) => [name, hanging]))
  const { addon } = loadNativePermissionsAddon(NOT_ASKED, "darwin", loaderOf({ [PERMISSIONS]: module }))
  const error = runTimed(flip(addon.getScreenRecordingStatus()))
  await advance(5000)
  expect(await error).toMatchObject({ message: "the native module did not answer in time" })
})

test("prefers the shipped module to the development build", async () => {
  const built = {
    [`/repo/src/desktop/capture/native/chat-injection/build/Release/${CHAT}`]: { injectChat: answering("busy") },
  }
  const shipped = { [`/app/resources/native/${CHAT}`]: { injectChat: answering("ok") } }
  const answerOf = (modules: Record<string, unknown>) =>
    run(loadNativeChatInjectionAddon("win32", loaderOf(modules)).addon.injectChat("Zoom.exe", "Hello"))
  expect([await answerOf(built), await answerOf({ ...built, ...shipped })]).toEqual(["busy", "ok"])
})

test.each([
  ["linux", { [CHAT]: { injectChat: answering("ok") } }, undefined],
  ["darwin", {}, undefined],
  ["darwin", { [CHAT]: "text" }, "native addon module is not an object"],
  ["darwin", { [CHAT]: { injectChat: 1 } }, "native addon is missing injectChat"],
  ["win32", { [CHAT]: new Error("wrong architecture") }, "wrong architecture"],
])("on %s with %j, chat injection is inert", async (platform, modules, loadError) => {
  const load = loadNativeChatInjectionAddon(platform, loaderOf(modules))
  expect(load).toMatchObject({ isNative: false, loadError })
  expect(await run(load.addon.injectChat("Zoom.exe", "Hello"))).toBe("zoom-not-running")
})

test("the default loader distinguishes a missing file from a broken one", () => {
  const resourcesPath = mkdtempSync(join(tmpdir(), "orvo-native-"))
  onTestFinished(() => rmSync(resourcesPath, { recursive: true }))
  mkdirSync(join(resourcesPath, "native"))
  writeFileSync(join(resourcesPath, "native", CHAT), "no machine code")
  const loader = { ...nativeModuleLoader, resourcesPath }
  expect(loadNativeChatInjectionAddon("darwin", loader).loadError).toContain(CHAT)
  expect(loadNativeZoomMeetingIdentityAddon("darwin", loader)).toMatchObject({
    isSupported: false,
    loadError: undefined,
  })
})

test("the Zoom identity module needs both operations, and a malformed answer fails only its own call", async () => {
  const load = (module: object, platform = "darwin") =>
    loadNativeZoomMeetingIdentityAddon(platform, loaderOf({ [IDENTITY]: module }))
  const copyInviteLink = answering({ result: "ok", url: 7 }, { result: "ok", url: "link", clipboardHoldMs: 3 })
  const whole = { copyInviteLink, readMeetingTopic: answering() }
  expect([load({}), load({ copyInviteLink }), load(whole, "linux"), load(whole)]).toMatchObject([
    { isSupported: false, loadError: "native addon is missing copyInviteLink, readMeetingTopic" },
    { isSupported: false, loadError: "native addon is missing readMeetingTopic" },
    { isSupported: false, loadError: undefined, zoomTarget: undefined },
    { isSupported: true, loadError: undefined, zoomTarget: "us.zoom.xos" },
  ])
  const copy = load(whole).addon.copyInviteLink("us.zoom.xos", 100)
  expect(await run(flip(copy))).toMatchObject({ message: "copyInviteLink returned an outcome its schema rejects" })
  expect(await run(copy)).toMatchObject({ url: "link" })
})

test("the permissions module is used only on macOS and if complete; without it, the system is asked", async () => {
  const whole = {
    getNotificationStatus: answering("denied"),
    requestNotificationAuth: answering("denied"),
    getScreenRecordingStatus: answering("maybe"),
    requestScreenRecordingAccess: answering("not_granted"),
  }
  const load = (platform: string, module: object) =>
    loadNativePermissionsAddon(system, platform, loaderOf({ [PERMISSIONS]: module }))
  let isGranted = false
  const system = {
    isScreenRecordingGranted: () => isGranted,
    askForScreenRecording: Effect.sync(() => void (isGranted = true)),
  }
  const native = load("darwin", whole).addon
  expect(await run(native.requestScreenRecordingAccess())).toBe("not_granted")
  expect(await run(flip(native.getScreenRecordingStatus()))).toMatchObject({ _tag: "NativeCallError" })
  expect(load("win32", whole).isNative).toBe(false)

  const { addon, isNative } = load("darwin", { ...whole, getNotificationStatus: undefined })
  const status = addon.getScreenRecordingStatus()
  const answers = await run(Effect.all([status, addon.requestScreenRecordingAccess(), status]))
  expect([isNative, answers]).toEqual([false, ["not_granted", "granted", "granted"]])
})
