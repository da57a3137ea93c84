import { expect, test } from "vitest"
import type { Platform } from "#contract/capture/permissions.ts"
import type { ChannelRegistry } from "../../platform/channel-registry.ts"
import { collect, makeLocalSdk } from "../sdk/local-sdk.fixture.ts"
import { makeRecallSdk } from "../sdk/recall-sdk.ts"
import { serveRawMediaSetup } from "./raw-media-channels.ts"
import { makeRawMediaSetup } from "./raw-media-setup.ts"

const setUp = async ({ meeting = false, platform = "darwin" as Platform, recording = false } = {}) => {
  const local = makeLocalSdk()
  await local.run(local.recallSdk.init({ apiUrl: "" }))
  const setup = makeRawMediaSetup({
    ...local,
    platform,
    isRecordingActive: () => recording,
    isMeetingDetected: () => meeting,
  })
  const report = (permission: string, status: string) => local.control.emit("permission-status", { permission, status })
  return { ...local, report, setup, holders: collect(setup.subscribeSetupLock), changes: collect(setup.subscribe) }
}

test.each([
  ["teams", { platform: "win32", recording: true }, "unsupported_platform"],
  ["meet", { recording: true }, "not_enabled"],
  ["zoom", { recording: true, meeting: true }, "recording_active"],
  ["zoom", { meeting: true }, "meeting_in_progress"],
] as const)("%s with %j is refused: %s", async (platform, situation, reason) => {
  const { control, holders, resultOf, setup } = await setUp(situation)
  expect(await resultOf(setup.request(platform))).toEqual({ status: "refused", reason })
  expect([holders, control.asked()]).toEqual([[], ["init"]])
})

test("a status during the request keeps the lock; the next one frees it, even if it is unchanged", async () => {
  const { advance, begin, changes, control, holders, report, resultOf, setup } = await setUp()
  setup.setTeamsMeetSetupEnabled(true)
  control.setFault("requestPermission", { afterMs: 1000 })
  const request = begin(setup.request("teams"))
  report("teams-automation", "granted")
  expect(await resultOf(setup.request("meet"))).toMatchObject({ reason: "setup_in_progress" })
  await advance(1000)
  expect([request.result, holders]).toEqual([{ status: "ok" }, ["teams", null]])
  expect(changes).toEqual([{ platform: "teams", status: "granted" }])
})

test("without a status the lock is freed fifteen seconds after the answer, and an old timer frees no new lock", async () => {
  const local = makeLocalSdk()
  const silent = { ...local.module, requestPermission: async () => {} }
  const never = () => false
  const recallSdk = makeRecallSdk(silent)
  const setup = makeRawMediaSetup({
    ...local,
    recallSdk,
    platform: "darwin",
    isRecordingActive: never,
    isMeetingDetected: never,
  })
  await local.resultOf(setup.request("zoom"), 110_000)
  await local.resultOf(setup.request("zoom"), 14_999)
  expect(setup.getSetupLock()).toBe("zoom")
  await local.advance(1)
  expect(setup.getSetupLock()).toBeNull()
})

test("an unanswered request holds the lock for two minutes, a refused one not at all", async () => {
  const { advance, control, holders, report, resultOf, setup } = await setUp()
  control.setFault("requestPermission", "hang")
  expect(await resultOf(setup.request("zoom"), 30_000)).toMatchObject({ reason: "setup_unanswered" })
  report("browser-automation", "on fire")
  await advance(89_999)
  expect([holders, setup.getStatuses().meet]).toEqual([["zoom"], "error"])
  await advance(1)
  control.setFault("requestPermission", { refuse: "gone" })
  expect(await resultOf(setup.request("zoom"))).toMatchObject({ reason: "sdk_unavailable" })
  expect(holders).toEqual(["zoom", null, "zoom", null])
})

test("disposing the setup frees the lock and ends its subscription", async () => {
  const { advance, begin, changes, holders, setup } = await setUp()
  begin(setup.request("zoom"))
  setup.dispose()
  await advance(1000)
  expect([holders, changes]).toEqual([["zoom", null], []])
})

test("only the main window can request a setup, and it gets the changes of lock and status", async () => {
  const { advance, run, setup } = await setUp()
  const handlers = new Map<string, Parameters<ChannelRegistry["register"]>[1]>()
  const pushed: Array<unknown> = []
  serveRawMediaSetup({
    setup,
    channels: { register: (channel, handler) => void handlers.set(channel, handler) },
    rendererPush: { send: (...push) => pushed.push(push) },
    runPromise: run,
    isMainWindowSender: ({ senderPageId }) => senderPageId === 1,
  })
  const invoke = (channel: string, payload?: unknown, senderPageId = 1) =>
    handlers.get(`raw-media:${channel}`)!({ senderFrame: null, senderPageId }, payload)
  expect(await invoke("request-setup", { platform: "zoom" }, 2)).toMatchObject({ reason: "rejected_request" })
  expect(await invoke("request-setup", { platform: "fax" })).toMatchObject({ reason: "rejected_request" })
  expect(await invoke("request-setup", { platform: "zoom" })).toEqual({ status: "ok" })
  expect(invoke("get-setup-lock")).toEqual({ holder: "zoom" })
  await advance(0)
  expect(invoke("get-status")).toEqual({ zoom: "granted", teams: "not_requested", meet: "not_requested" })
  expect(pushed).toEqual([
    ["raw-media:setup-lock-changed", { holder: "zoom" }],
    ["raw-media:setup-lock-changed", { holder: null }],
    ["raw-media:status-changed", { platform: "zoom", status: "granted" }],
  ])
})
