import { describe, expect, test } from "vitest"
import { collect, makeLocalBindings } from "./local-sdk.fixture.ts"

const setUp = async () => {
  const local = await makeLocalBindings()
  const start = (ms = 0) => local.resultOf(local.bindings.start(null), ms)
  const stop = (ms = 0) => local.resultOf(local.bindings.stop, ms)
  return { ...local, start, stop, announced: collect(local.bindings.onUnexpectedStop) }
}
type World = Awaited<ReturnType<typeof setUp>>

describe("start", () => {
  test("ends with the SDK's confirmation, not with its answer", async () => {
    const { advance, begin, bindings, control, now } = await setUp()
    const meetingContext = { calendarEventId: "event", meetingLink: null, title: "Pilot" }
    const startedAt = new Date(now())
    control.confirmStartsBy({ afterMs: 14_000 })
    const start = begin(bindings.start(meetingContext))
    await advance(13_999)
    expect(start.result).toBe("pending")
    await advance(1)
    expect(start.result).toEqual({
      id: "rec-1",
      startedAt,
      meetingContext,
      state: "capturing",
      captureMode: "local",
      captureWindowSource: "detected",
    })
  })

  test("records the desktop's audio when no window is known", async () => {
    const { activeWindow, control, start } = await setUp()
    activeWindow.set(null)
    expect(await start()).toMatchObject({ captureWindowSource: "audio_fallback" })
    expect(control.openRecordings()).toEqual(["desktop-audio"])
  })

  test.each([
    [true, "raw_media"],
    ["yes", "unreported"],
    [undefined, "unreported"],
  ])("reads the raw-media flag %j as %s", async (rawMedia, captureMode) => {
    const { advance, begin, bindings, control } = await setUp()
    control.confirmStartsBy("never")
    const start = begin(bindings.start(null))
    control.emit("recording-started", "nonsense")
    control.emit("recording-started", { window: { id: "w1" }, rawMedia })
    await advance(0)
    expect(start.result).toMatchObject({ captureMode })
  })

  const TIMED_OUT = "Timed out waiting for recording-started event"
  test.each<[string, (world: World) => unknown, string, string | null]>([
    [
      "upload_token_failed",
      ({ backend }) => (backend.refusal = "offline"),
      "Could not mint upload token: offline",
      null,
    ],
    [
      "prepare_failed",
      ({ activeWindow, control }) => {
        activeWindow.set(null)
        control.setFault("prepareDesktopAudioRecording", { refuse: "no device" })
      },
      "prepareDesktopAudioRecording failed: Recall SDK prepareDesktopAudioRecording failed: Error: no device",
      "audio_fallback",
    ],
    [
      "refused",
      ({ control }) => control.setFault("startRecording", { refuse: "busy" }),
      "startRecording failed: Recall SDK startRecording failed: Error: busy",
      "detected",
    ],
    ["timeout", ({ control }) => control.confirmStartsBy("never"), TIMED_OUT, "detected"],
    ["window_mismatch", ({ control }) => control.confirmStartsBy({ forWindow: "w9" }), TIMED_OUT, "detected"],
  ])("fails with %s and leaves nothing recording", async (reason, arrange, message, windowIdSource) => {
    const world = await setUp()
    arrange(world)
    expect(await world.start(15_000)).toMatchObject({
      message,
      startFailure: { reason, windowIdSource, msSincePreviousRecordingEnded: null },
    })
    expect(await world.stop()).toMatchObject({ reason: "no_active_recording" })
    expect([world.control.openRecordings(), world.announced]).toEqual([[], []])
  })
})

describe("a recording that begins after its start gave up", () => {
  test.each([
    ["timed out", false],
    ["was interrupted", true],
  ])("is stopped at once when the start %s", async (_, interrupted) => {
    const { advance, announced, begin, bindings, control } = await setUp()
    control.confirmStartsBy({ afterMs: 40_000 })
    const start = begin(bindings.start(null))
    if (interrupted) start.interrupt()
    await advance(40_000)
    expect(control.asked().at(-1)).toBe("stopRecording")
    expect([control.openRecordings(), announced]).toEqual([[], []])
  })

  test.each([[{ refuse: "busy" }], ["hang"]] as const)("is stopped by a retry after the fault %j", async (fault) => {
    const { advance, control, start } = await setUp()
    control.confirmStartsBy({ afterMs: 16_000 })
    control.setFault("stopRecording", fault)
    await start(60_000)
    expect(control.openRecordings()).toEqual(["w1"])
    control.setFault("stopRecording", null)
    await advance(30_000)
    expect(control.openRecordings()).toEqual([])
  })

  test("and refused to stop doesn't affect the next recording of its window", async () => {
    const { advance, control, start } = await setUp()
    control.confirmStartsBy({ afterMs: 16_000 })
    control.setFault("stopRecording", { refuse: "busy", once: true })
    await start(30_000)
    control.confirmStartsBy({ afterMs: 2000 })
    await start(2000)
    await advance(60_000)
    expect(control.asked().filter((name) => name === "stopRecording")).toHaveLength(1)
    expect(control.openRecordings()).toEqual(["w1"])
  })

  test("is not taken for an earlier recording of its window, whose end was never reported", async () => {
    const { control, start, stop } = await setUp()
    await start()
    control.setFault("stopRecording", { refuse: "could not find meeting", once: true })
    await stop()
    control.confirmStartsBy({ afterMs: 16_000 })
    await start(16_000)
    expect(control.openRecordings()).toEqual([])
  })

  test("is left running when a second start on its window has taken it", async () => {
    const { advance, control, start } = await setUp()
    control.confirmStartsBy({ afterMs: 20_000 })
    await start(15_000)
    expect(await start(5000)).toMatchObject({ id: "rec-2" })
    await advance(60_000)
    expect(control.openRecordings()).toEqual(["w1"])
  })

  test("doesn't end the next recording with the late confirmation of its stop", async () => {
    const { announced, control, start, stop } = await setUp()
    control.confirmStartsBy({ afterMs: 16_000 })
    control.confirmStopsBy({ afterMs: 5000 })
    await start(16_000)
    control.confirmStartsBy("at-once")
    await start(10_000)
    expect(announced).toEqual([])
    expect(await stop(5000)).toMatchObject({ sessionId: "rec-2" })
  })
})

describe("stop", () => {
  test("gives the duration, isn't announced as unexpected, and dates the next start's failure", async () => {
    const { announced, backend, start, stop } = await setUp()
    await start(60_000)
    expect(await stop(2500)).toEqual({ sessionId: "rec-1", duration: 60_000, transcriptAvailable: true })
    expect(announced).toEqual([])
    backend.refusal = "offline"
    expect(await start()).toMatchObject({ startFailure: { msSincePreviousRecordingEnded: 2500 } })
  })

  test("doesn't wait for an hour when the system clock is set back by one during it", async () => {
    const { begin, bindings, clock, control, start, stop } = await setUp()
    await start(1000)
    control.confirmStopsBy("never")
    const first = begin(bindings.stop)
    await stop(1000)
    clock.offsetMs = -3_600_000
    expect(await stop(15_000)).toMatchObject({ reason: "already_ended" })
    expect(first.result).toMatchObject({ reason: "already_ended" })
  })

  test.each([
    ["after the SDK has accepted the stop", null],
    ["before the SDK has answered", "hang"],
  ] as const)("succeeds if the computer sleeps %s", async (_, fault) => {
    const { advance, begin, bindings, control, sleep, start } = await setUp()
    await start()
    control.confirmStopsBy("never")
    control.setFault("stopRecording", fault)
    const stops = [begin(bindings.stop), begin(bindings.stop)]
    await advance(0)
    sleep(30_000)
    await advance(1000)
    control.emit("recording-ended", { window: { id: "w1" } })
    await advance(0)
    expect(stops.map(({ result }) => result)).toMatchObject([{ sessionId: "rec-1" }, { sessionId: "rec-1" }])
  })

  test.each([
    ["Could NOT find meeting w1", "already_ended"],
    ["encoder busy", null],
  ])("refused with %j has the reason %s, and can be tried again", async (refuse, reason) => {
    const { control, start, stop } = await setUp()
    await start()
    control.setFault("stopRecording", { refuse, once: true })
    expect(await stop()).toMatchObject({ message: expect.stringMatching(/^stopRecording failed: /), reason })
    expect(await stop()).toMatchObject({ sessionId: "rec-1" })
  })

  test("that the SDK doesn't accept in time is announced when the recording ends after all", async () => {
    const { announced, control, start, stop } = await setUp()
    await start()
    control.setFault("stopRecording", "hang")
    expect(await stop(15_000)).toMatchObject({ message: "Timed out waiting for recording-ended event", reason: null })
    control.endRecordingUnasked("w1")
    expect(announced).toEqual(["rec-1"])
    expect(await stop()).toMatchObject({ reason: "no_active_recording" })
  })

  test("of an older recording changes nothing when it is confirmed during the next", async () => {
    const { announced, control, start, stop } = await setUp()
    await start()
    control.confirmStopsBy({ afterMs: 20_000 })
    await stop(15_000)
    await start(10_000)
    expect(announced).toEqual([])
    control.endRecordingUnasked("w1")
    expect(announced).toEqual(["rec-2"])
  })

  test("that was refused doesn't hide the end of the next recording on its window", async () => {
    const { announced, control, start, stop } = await setUp()
    await start()
    control.setFault("stopRecording", { refuse: "not currently being recorded" })
    await stop()
    await start()
    control.endRecordingUnasked("w1")
    expect(announced).toEqual(["rec-2"])
  })
})

test("an end that nobody asked for is announced once, and only for the recording's window", async () => {
  const { announced, control, start } = await setUp()
  await start()
  control.emit("recording-ended", { window: { id: "w9" } })
  expect(announced).toEqual([])
  control.endRecordingUnasked("w1")
  control.emit("recording-ended", { window: { id: "w1" } })
  expect(announced).toEqual(["rec-1"])
})

test("the sidecar's exit completes a hanging stop and announces the recording", async () => {
  const { advance, announced, begin, bindings, control, start } = await setUp()
  await start(1000)
  control.setFault("stopRecording", "hang")
  const stop = begin(bindings.stop)
  bindings.endForRuntimeExit()
  await advance(0)
  expect([stop.result, announced]).toMatchObject([{ sessionId: "rec-1", duration: 1000 }, ["rec-1"]])
})

test("the sidecar's exit ends a running recording once, and a start that it never confirms by its time-out", async () => {
  const { advance, announced, begin, bindings, control, start } = await setUp()
  const exit = () => {
    control.exit(1)
    bindings.endForRuntimeExit()
    control.restartSidecar()
  }
  await start()
  exit()
  exit()
  control.confirmStartsBy({ afterMs: 1000 })
  const second = begin(bindings.start(null))
  exit()
  await advance(15_000)
  expect(second.result).toMatchObject({ startFailure: { reason: "timeout", msSincePreviousRecordingEnded: 0 } })
  expect([announced, control.openRecordings()]).toEqual([["rec-1"], []])
})
