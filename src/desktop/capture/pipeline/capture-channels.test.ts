import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { AT_REST, call, LINK_A, makePipelineRig, PANEL_URL, recordingOf } from "./pipeline.fixture.ts"

const STRANGER = "https://stranger.example/page?secret=1"
const UNTRUSTED = { ok: false, reason: "sdk_error", message: "Rejected: untrusted sender" }
const START_FAILED = { outcome: "blocked", reason: "capture_init_failed", permission: null }

test("a request from another origin starts nothing, and only its host is logged", async () => {
  const rig = await makePipelineRig()
  const payload = { startContext: { kind: "home" }, active: true }
  expect(await rig.invoke(IpcChannel.CaptureStart, { from: STRANGER, payload })).toEqual(START_FAILED)
  expect(await rig.invoke(IpcChannel.PracticeCaptureStart, { from: STRANGER })).toBeNull()
  expect(rig.traces()).toEqual(AT_REST)
  expect(rig.logged("Rejected CaptureStart")).toMatchObject([{ annotations: { senderUrl: "stranger.example" } }])
  await rig.join(call("a", LINK_A))
  expect(rig.orchestrator.isRecording()).toBe(true)
})

test("the call panel may resume a recording, but neither pause nor stop it", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A))
  for (const from of [PANEL_URL, STRANGER]) {
    expect(await rig.invoke(IpcChannel.RecordingPause, { from })).toEqual(UNTRUSTED)
    expect(await rig.invoke(IpcChannel.RecordingStop, { from })).toEqual({})
    expect(await rig.invoke(IpcChannel.CaptureStop, { from })).toEqual({})
  }
  expect(rig.traces()).toEqual(recordingOf("a", "session-1"))

  await rig.invoke(IpcChannel.RecordingPause)
  expect(await rig.invoke(IpcChannel.RecordingResume, { from: STRANGER })).toEqual(UNTRUSTED)
  expect(await rig.invoke(IpcChannel.RecordingResume, { from: PANEL_URL })).toEqual({ ok: true })
})

test("a start from the tray says that it waits for the call, or why it was refused, also if the app could show that", async () => {
  const rig = await makePipelineRig()
  const row = { kind: "tray_meeting", calendarEventId: "event-a", seriesId: null, meetingLink: LINK_A } as const
  expect(await rig.start(row)).toEqual({ outcome: "armed" })
  expect(rig.screen.toasts).toEqual(["Ready to transcribe: Orvo starts when you join the call."])
  rig.denied.add("microphone")
  expect(await rig.start(row)).toMatchObject({ outcome: "blocked", reason: "permission_missing" })
  expect(rig.screen.toasts.at(-1)).toBe("Couldn't start transcribing: Orvo needs microphone access.")
})

test("a malformed start is blocked, and shown only when it came from a call card", async () => {
  const rig = await makePipelineRig()
  expect(await rig.invoke(IpcChannel.CaptureStart, { payload: null })).toEqual(START_FAILED)
  expect(rig.screen.toasts).toEqual([])
  expect(await rig.start({ ...rig.meeting("event-a", LINK_A), scheduledEnd: "soon" })).toEqual(START_FAILED)
  expect(rig.screen.toasts).toEqual(["Couldn't start transcribing: Please try again."])
})

test("a call card's start during a recording shows why it was refused", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A))
  await rig.start(rig.meeting("event-a", LINK_A))
  expect(rig.screen.toasts).toEqual(["A recording is already active: Orvo is already transcribing a call."])
})

test.each([
  { takesMs: 27_000, toasts: [] },
  { takesMs: 28_000, toasts: ["Couldn't start transcribing: Orvo needs microphone access."] },
])("a missing permission, found after $takesMs ms, is left to the web app while that still waits", async (expected) => {
  const rig = await makePipelineRig()
  rig.backend.slow("getDesktopSettings", expected.takesMs)
  rig.scheduleTimeout(() => rig.denied.add("microphone"), 1000)
  expect(await rig.start(rig.meeting("event-a", LINK_A), 30_000)).toEqual({
    outcome: "blocked",
    reason: "permission_missing",
    permission: "microphone",
  })
  expect(rig.screen.toasts).toEqual(expected.toasts)
})
