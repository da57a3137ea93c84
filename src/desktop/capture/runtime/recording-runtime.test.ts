/*
 * Tests when the runtime starts, restarts and shuts down the SDK, and whether meeting detection
 * survives it. Each test sets faults or permissions, fires triggers, and moves the simulated
 * clock. It then compares the requests that reached the SDK, the calls recorded in `told`, and
 * whether a new call is detected.
 */
import { Effect } from "effect"
import { describe, expect, test } from "vitest"
import { type Machine, makeMachine } from "../permissions/local-permissions.fixture.ts"
import { makeDetectingRuntime, makeLocalRuntime } from "./local-runtime.fixture.ts"

/**
 * Advancing by this much lets the runtime notice a change of `machine`.
 */
const POLL_MS = 5000

test("the app's start initializes the SDK without waiting, and several sign-ins start detection once", async () => {
  const { advance, begin, control, detects, runtime, told } = await makeLocalRuntime()
  // The slow init keeps the start-up open while the next triggers arrive, so they must share it.
  control.setFault("init", { afterMs: 1000 })
  runtime.start()
  expect(control.asked()).toEqual(["init"])
  begin(runtime.ensureRecordingRuntime)
  begin(runtime.ensureRecordingRuntime)
  const ready = begin(runtime.ensureSdkInitialized)
  await advance(1000)
  // This call comes after detection has started and the two above while it was starting. Different
  // flags stop the duplicates.
  begin(runtime.ensureRecordingRuntime)
  expect([control.asked(), told, ready.result, detects()]).toEqual([["init"], ["listen"], true, true])
})

test("a failed start-up shows in the tray and in the answer, and the next trigger clears it and detects", async () => {
  const { advance, control, detects, logged, resultOf, runtime, told } = await makeLocalRuntime()
  control.setFault("init", { refuse: "no sidecar" })
  expect(await resultOf(runtime.ensureSdkInitialized, 6000)).toBe(false)
  await resultOf(runtime.ensureRecordingRuntime, 6000)
  // Both attempts put the tray in error, but only the one that wanted detection logs that it is
  // off.
  expect([told, logged("auto meeting-detection is OFF").length]).toEqual([["tray error", "tray error"], 1])
  control.setFault("init", null)
  runtime.rearmRecordingRuntime()
  // No time passes, so it is the trigger that starts the SDK and not the retry scheduled 15
  // seconds after the failure.
  await advance(0)
  expect([told.slice(2), detects()]).toEqual([["tray idle", "listen"], true])
})

describe("permissions", () => {
  test.each<["darwin" | "win32", Partial<Machine>, boolean]>([
    ["darwin", { screenRecording: "not_granted" }, true],
    ["darwin", { accessibility: false }, true],
    ["win32", { microphone: "denied" }, true],
    ["darwin", { accessibility: false }, false],
  ])("on %s, the SDK waits for %j, and detects at once when signed in: %s", async (platform, missing, signedIn) => {
    const world = await makeLocalRuntime(platform, { ...makeMachine(true), ...missing })
    world.runtime.start()
    if (signedIn) await world.resultOf(world.runtime.ensureRecordingRuntime)
    // Must have no effect while a permission is missing, just like the start and the sign-in
    // before it.
    world.runtime.rearmRecordingRuntime()
    await world.advance(POLL_MS)
    expect(world.control.asked()).toEqual([])
    Object.assign(world.machine, makeMachine(true))
    await world.advance(POLL_MS)
    // Without a sign-in, the opened gate initializes the SDK but leaves detection off.
    expect([world.control.asked(), world.detects()]).toEqual([["init"], signedIn])
  })

  // The set-up contributes the first "init", and two grants add "shutdown" and "init" each, which
  // makes five requests.
  test.each([
    [false, ["init", "shutdown", "init", "shutdown", "init"]],
    [true, ["init"]],
  ])("each new grant of screen recording restarts the SDK, unless it records: %s", async (recording, asked) => {
    const { advance, call, control, detects, episodes, machine } = await makeDetectingRuntime()
    call.recording = recording
    for (const status of ["not_granted", "granted", "not_granted", "granted"]) {
      machine.screenRecording = status
      await advance(POLL_MS)
    }
    // The minute after the recording shows that a skipped restart isn't made up for later.
    call.recording = false
    await advance(60_000)
    expect([control.asked(), detects(), episodes]).toEqual([asked, true, []])
  })

  test("a recording that began while the restart waited for the lock prevents it, and the next grant restarts", async () => {
    const { advance, call, control, machine, runtime } = await makeDetectingRuntime()
    const setScreenRecording = (status: string) => ((machine.screenRecording = status), advance(POLL_MS))
    control.setFault("listDevices", { afterMs: 4000 })
    // Each probe holds the restart lock for four seconds.
    for (let wake = 0; wake < 3; wake++) runtime.rearmRecordingRuntime()
    await setScreenRecording("not_granted")
    await setScreenRecording("granted")
    call.recording = true
    await advance(POLL_MS)
    expect(control.asked()).not.toContain("shutdown")

    // The prevented restart must also have cleared its `cycling` flag, or this next grant would be
    // ignored.
    call.recording = false
    await setScreenRecording("not_granted")
    await setScreenRecording("granted")
    expect(control.asked()).toContain("shutdown")
  })

  // The runtime reports a revocation when capture goes from clear to blocked. The second loss
  // finds it blocked already.
  test("only the first that goes missing stops the recording", async () => {
    const { advance, machine, told } = await makeDetectingRuntime()
    machine.microphone = "denied"
    await advance(POLL_MS)
    machine.screenRecording = "not_granted"
    await advance(POLL_MS)
    expect(told).toEqual(["revoked microphone"])
  })
})

describe("after waking", () => {
  // The columns are the test's name, the fault of the probe, when a recording begins, and the SDK
  // requests expected after the first init.
  test.each([
    ["an SDK that answers is left alone", null, "never", ["listDevices"]],
    ["a silent SDK is restarted", "hang", "never", ["listDevices", "shutdown", "init"]],
    ["a recording is not probed", "hang", "before", []],
    ["a recording that began during the probe is spared", "hang", "during", ["listDevices"]],
  ] as const)("%s", async (_, fault, records, asked) => {
    const { advance, call, control, detects, runtime } = await makeDetectingRuntime()
    control.setFault("listDevices", fault)
    call.recording = records === "before"
    runtime.rearmRecordingRuntime()
    // Runs after the probe was triggered, so "during" tests the second look at `isRecording`, and
    // "before" the first.
    call.recording = records !== "never"
    await advance(5000)
    expect([control.asked().slice(1), detects()]).toEqual([asked, true])
  })

  // The sign-in finds the SDK still marked as initialized and starts listening. The take-down must
  // undo that before the restore, hence "listen", "stop listening", "listen".
  test("a sign-in during the take-down doesn't subscribe the orchestrator twice", async () => {
    const { advance, control, detects, resultOf, runtime, told } = await makeLocalRuntime()
    await resultOf(runtime.ensureSdkInitialized)
    control.setFault("listDevices", "hang")
    control.setFault("shutdown", "hang")
    runtime.rearmRecordingRuntime()
    // Long enough for the probe to give up and the hanging shutdown to begin.
    await advance(6000)
    await resultOf(runtime.ensureRecordingRuntime, 9000)
    expect([told, detects()]).toEqual([["listen", "stop listening", "listen"], true])
  })
})

describe("at quit", () => {
  // The order matters: new starts must be barred before the SDK is settled, or one could follow
  // its shutdown.
  const quit = ({ beginShutdown, settleSdk }: Awaited<ReturnType<typeof makeLocalRuntime>>["runtime"]) =>
    Effect.andThen(beginShutdown, settleSdk)

  test("an SDK that never started is not touched, and nothing starts any more", async () => {
    const { control, resultOf, runtime, told } = await makeLocalRuntime()
    await resultOf(quit(runtime))
    runtime.rearmRecordingRuntime()
    await resultOf(runtime.ensureRecordingRuntime)
    expect([control.asked(), told]).toEqual([[], []])
  })

  test("a shutdown that hangs is given ten seconds", async () => {
    const { control, logged, resultOf, runtime } = await makeDetectingRuntime()
    control.setFault("shutdown", "hang")
    expect(await resultOf(quit(runtime), 10_000)).toBeUndefined()
    expect(logged("Recall SDK shutdown failed")).toHaveLength(1)
  })

  // The runtime forks this init itself, so `beginShutdown` can interrupt it. Whether the sidecar
  // came up is then unknown, which is why a shutdown is still sent.
  test("the start's own hanging init is abandoned, and the SDK shut down in case", async () => {
    const { control, logged, resultOf, runtime } = await makeLocalRuntime()
    control.setFault("init", "hang")
    control.setFault("shutdown", "hang")
    runtime.start()
    expect(await resultOf(quit(runtime), 10_000)).toBeUndefined()
    expect([control.asked(), logged("in case its sidecar is up").length]).toEqual([["init", "shutdown"], 1])
  })

  // Here the caller runs the init, so `beginShutdown` doesn't interrupt it. The quit stops waiting
  // within 8 seconds and sends the first shutdown. The init ends at second 20, 12 seconds later,
  // and sends the second.
  test("an init that outlives the quit shuts the SDK down itself and starts no detection", async () => {
    const { advance, begin, control, recallSdk, resultOf, runtime, told } = await makeLocalRuntime()
    control.setFault("init", { afterMs: 20_000 })
    begin(runtime.ensureRecordingRuntime)
    expect(await resultOf(quit(runtime), 8000)).toBeUndefined()
    await advance(12_000)
    expect([control.asked(), told]).toEqual([["init", "shutdown", "shutdown"], []])
    expect(await resultOf(recallSdk.isRunning())).toBe(false)
  })

  // The init ends while the quit still waits, so one shutdown is enough and nothing above the Info
  // level is logged. Detection stays off because `ensureRecordingRuntime` checks for the quit once
  // the SDK is up.
  test("an init that ends within the wait is shut down in order, and starts no detection either", async () => {
    const { begin, control, logs, resultOf, runtime, told } = await makeLocalRuntime()
    control.setFault("init", { afterMs: 2000 })
    begin(runtime.ensureRecordingRuntime)
    await resultOf(quit(runtime), 2000)
    expect([control.asked(), told, logs.filter(({ level }) => level !== "Info")]).toEqual([
      ["init", "shutdown"],
      [],
      [],
    ])
  })
})
