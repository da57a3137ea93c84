import { Effect } from "effect"
import { describe, expect, test } from "vitest"
import type { PermissionKind, Platform } from "#contract/capture/permissions.ts"
import { DEFAULT_CONTEXT } from "../../overlay-control/tray/tray-context.ts"
import { makeTrayManager, type Tray } from "../../overlay-control/tray/tray-manager.ts"
import type { TrayCallbacks } from "../../overlay-control/tray/tray-menu-template.ts"
import type { ChannelRegistry } from "../../platform/channel-registry.ts"
import { collect, makeLocalSdk } from "../sdk/local-sdk.fixture.ts"
import { makeLocalPort, makeMachine } from "./local-permissions.fixture.ts"
import { makePermissionHook } from "./permission-hook.ts"

const PANEL = { url: "orvo://desktop/panel/thread-1", parent: null }

const launch = async (platform: Platform, machine = makeMachine(false), tray?: Tray) => {
  const local = makeLocalSdk()
  const port = makeLocalPort(local, platform, machine)
  const handlers = new Map<string, Parameters<ChannelRegistry["register"]>[1]>()
  const app = { recording: false, relaunches: 0, tray: "", pushed: [] as Array<unknown>, focus: () => {} }
  const { hook, service } = makePermissionHook({
    port,
    channels: { register: (channel, handler) => void handlers.set(channel, handler) },
    tray: tray ?? { setState: (state) => (app.tray = state) },
    rendererPush: { send: (_, snapshot) => app.pushed.push(snapshot) },
    runPromise: local.run,
    runFork: local.runFork,
    relaunchApp: () => app.relaunches++,
    isRecordingActive: () => app.recording,
    subscribeAppFocus: (listener) => (app.focus = listener),
  })
  await local.run(hook.initialize)
  const invoke = (channel: string, payload?: unknown, senderFrame: { url: string; parent: unknown } = PANEL) =>
    handlers.get(channel)!({ senderFrame, senderPageId: 1 }, payload)
  const request = (permission: PermissionKind) => invoke("permission:request", { permission })
  const statuses = () => Object.values(service.getSnapshot()).join(" ")
  return { ...local, app, hook, invoke, machine, port, request, service, statuses }
}

test.each([
  ["darwin", "not_determined not_determined not_determined", "microphone", "screen_recording", "no_audio_access"],
  ["win32", "granted granted granted", null, null, "idle"],
  ["linux", "granted granted granted", null, null, "idle"],
  ["unknown", "not_determined not_determined granted", "microphone", null, "no_audio_access"],
] as const)("a fresh %s machine reads: %s", async (platform, expected, blocksCapture, blocksBoot, tray) => {
  const { app, invoke, service, statuses } = await launch(platform)
  expect(statuses()).toBe(expected)
  expect([service.captureBlocked(), service.bootGateBlockedBy(), app.tray]).toEqual([blocksCapture, blocksBoot, tray])
  expect(app.pushed).toEqual([service.getSnapshot()])
  expect(await invoke("permission:get-snapshot")).toEqual({ snapshot: service.getSnapshot(), platform })
})

test("the meeting simulation reads everything as granted", () => {
  expect(makeLocalPort(makeLocalSdk(), "darwin", makeMachine(false), true).read("screen_recording")).toBe("granted")
})

describe("on macOS", () => {
  test("a status query that hangs delays a recording by five seconds, and the last known status counts", async () => {
    const { machine, resultOf, service } = await launch("darwin", makeMachine(true))
    machine.screenRecording = new Promise(() => {}) as never
    expect(await resultOf(service.captureBlockedLive, 4999)).toBe("pending")
    expect(await resultOf(service.captureBlockedLive, 5000)).toBeNull()
  })

  test.each([
    ["with", true],
    ["without", false],
  ])(
    "%s the native module, a refused screen recording stays denied across restarts until it is granted",
    async (_, hasNativeModule) => {
      const { machine, request, statuses } = await launch("darwin", { ...makeMachine(false), hasNativeModule })
      await request("screen_recording")
      expect(statuses()).toBe("not_determined denied not_determined")
      expect((await launch("darwin", machine)).statuses()).toBe("not_determined denied not_determined")

      machine.screenRecording = "granted"
      const { advance, now, service } = await launch("darwin", machine)
      const grantedAt = new Date(now()).toISOString()
      await advance(60_000)
      expect([service.isGranted("screen_recording"), machine.marker.value]).toEqual([
        true,
        { promptedAt: null, grantedAt },
      ])

      machine.screenRecording = "not_granted"
      expect((await launch("darwin", machine)).service.getSnapshot().screen_recording).toBe("denied")
    },
  )

  test.each<[string, (world: Awaited<ReturnType<typeof launch>>) => Promise<unknown>]>([
    ["the next poll", ({ advance }) => advance(5000)],
    ["a window's focus", ({ advance, app }) => (app.focus(), advance(0))],
    ["a capture that is about to start", ({ run, service }) => run(service.captureBlockedLive)],
  ])("a revocation is noticed by %s, although the SDK once reported the grant", async (_, notice) => {
    const world = await launch("darwin", makeMachine(true))
    world.control.emit("permission-status", { permission: "screen-capture", status: "granted" })
    world.machine.screenRecording = "not_granted"
    world.app.pushed.length = 0
    await notice(world)
    expect([world.service.captureBlocked(), world.app.tray]).toEqual(["screen_recording", "no_audio_access"])
    expect(world.app.pushed).toMatchObject([{ screen_recording: "denied" }])
  })

  test("a native module's malformed answer changes nothing, and the poll ends with the app", async () => {
    const { advance, hook, logged, machine, request, run, statuses } = await launch("darwin", makeMachine(true))
    machine.screenRecording = "perhaps"
    await request("screen_recording")
    expect(logged("Screen recording prompt could not be surfaced")).toHaveLength(1)
    await run(hook.shutdown!)
    await advance(5000)
    machine.microphone = "denied"
    await advance(60_000)
    expect(statuses()).toBe("granted granted granted")
  })

  test("the prompts' answers apply, but accessibility is never denied and a refusal by the OS takes precedence", async () => {
    const { advance, machine, request, statuses } = await launch("darwin")
    machine.microphonePrompt = Effect.succeed(false)
    await request("microphone")
    await request("accessibility")
    expect([statuses(), machine.accessibilityPrompts]).toEqual(["denied not_determined not_determined", 1])
    machine.microphonePrompt = Effect.succeed(true)
    await request("microphone")
    expect(statuses()).toMatch(/^granted/)
    machine.microphone = "restricted"
    await advance(5000)
    expect(statuses()).toMatch(/^restricted/)
  })

  test("the SDK's permission events apply at once, except those for system audio and raw media", async () => {
    const { control, logged, port, statuses } = await launch("darwin")
    const [told, health] = [collect<void>(port.onStatusEvent), collect(port.onSystemAudioCaptureHealth)]
    const report = (permission: string, status?: string) => control.emit("permission-status", { permission, status })
    report("zoom-raw-media", "granted")
    report("microphone")
    expect(told).toEqual([])
    report("system-audio", "denied")
    report("accessibility", "granted")
    expect([statuses(), health]).toEqual(["not_determined not_determined granted", ["denied"]])
    expect(logged("system-audio status observed")).toMatchObject([
      { level: "Warn", annotations: { health: "stopped" } },
    ])
  })
})

test("a permission that changes during a call leaves the tray icon active", async () => {
  const { now, run, runFork } = makeLocalSdk()
  const shown: Array<string> = []
  const ignore = () => {}
  const unseen = {
    setToolTip: ignore,
    setTitle: ignore,
    setContextMenu: ignore,
    displayBalloon: ignore,
    destroy: ignore,
  }
  const tray = makeTrayManager({
    factory: {
      create: () => Effect.succeed({ ...unseen, setImage: (image) => shown.push(image) }),
      onLeftClick: ignore,
    },
    resolver: { resolve: (state) => state },
    callbacks: {} as TrayCallbacks,
    firstCloseTooltipShown: () => true,
    appName: "Orvo",
    now,
    runFork,
  })
  const { advance, machine } = await launch("darwin", makeMachine(true), tray)
  const call = {
    key: "capture",
    kind: "desktop_capture",
    displayTitle: "Pilot",
    startedAt: new Date(now()).toISOString(),
    matchedCalendarEventId: null,
    scheduledStart: null,
    scheduledEnd: null,
    stopTarget: { kind: "desktop_capture" },
  } as const
  await run(tray.initialize({ ...DEFAULT_CONTEXT, trayState: "active", entries: [call] }))
  machine.accessibility = false
  await advance(5000)
  expect([tray.currentContext()?.trayState, shown]).toEqual(["idle", ["active"]])
})

test("on Windows a request opens the settings page, where there is one", async () => {
  const { invoke, machine, request } = await launch("win32")
  await request("microphone")
  await request("screen_recording")
  await invoke("permission:open-settings", { permission: "accessibility" })
  expect(await invoke("permission:open-settings", { permission: "camera" })).toEqual({})
  await invoke("permission:open-settings", { permission: "microphone" })
  expect(machine.opened).toEqual(["ms-settings:privacy-microphone", "ms-settings:privacy-microphone"])
})

test("relaunches, but not during a recording", async () => {
  const { app, invoke } = await launch("linux")
  app.recording = true
  expect([await invoke("app:relaunch"), app.relaunches]).toEqual([{ status: "recording-active" }, 0])
  app.recording = false
  expect([await invoke("app:relaunch"), app.relaunches]).toEqual([{ status: "relaunching" }, 1])
})

test.each([
  { url: "https://elsewhere.example/", parent: null },
  { url: "orvo://desktop/", parent: {} },
])("the frame %j gets no data and has no effect", async (frame) => {
  const { app, invoke, machine } = await launch("win32")
  const channels = ["permission:get-snapshot", "permission:request", "permission:open-settings", "app:relaunch"]
  const answers = await Promise.all(channels.map((channel) => invoke(channel, { permission: "microphone" }, frame)))
  expect([answers, machine.opened, app.relaunches]).toEqual([[null, {}, {}, null], [], 0])
})
