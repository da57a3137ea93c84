/*
 * Checks the development simulations from the SDK wrappers up to the capture bindings, then the
 * triggers and decoders on their own. `setUp` puts the stop-failure wrapper around the simulation
 * wrapper around a local SDK, and collects what the bindings report in `heard`. The transcript
 * expectations depend on the default step of one second and on two partials per line.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeActiveWindowRef } from "../active-window-ref.ts"
import { makeCaptureSdkBindings } from "../capture-sdk-bindings.ts"
import { collect, makeLocalSdk } from "../local-sdk.fixture.ts"
import { makeRecallMeetingDetector } from "../recall-meeting-detector.ts"
import {
  type FailNativeStopMode,
  parseFailNativeStopCommand,
  resolveFailNativeStopMode,
  wrapRecallSdkForFailedStop,
} from "./failed-native-stop.ts"
import { decodeMuteCommand, installMeetingSimulationTriggers } from "./meeting-simulation-triggers.ts"
import { wrapRecallSdkForSimulation } from "./meeting-simulation.ts"
import { DEFAULT_SIMULATED_WINDOW } from "./simulated-window.ts"

const transcriptLines = [
  { speaker: "Ada", text: "line one" },
  { speaker: "Ben", text: "line two" },
  { speaker: "Ada", text: "line three" },
]

const setUp = async () => {
  const local = makeLocalSdk()
  const simulation = wrapRecallSdkForSimulation(local.recallSdk, { ...local, transcriptLines })
  // An object, so that a test can change the mode after the wrapper is built; the wrapper reads it
  // at each stop.
  const failing = { mode: null as FailNativeStopMode }
  const deps = {
    ...local,
    recallSdk: wrapRecallSdkForFailedStop(simulation.sdk, () => failing.mode),
    activeWindow: makeActiveWindowRef(),
    apiClient: { mintSdkUploadToken: () => Effect.succeed({ uploadToken: "token", recordingId: "rec" }) },
  }
  const detector = makeRecallMeetingDetector(deps)
  const bindings = makeCaptureSdkBindings(deps)
  const heard: Array<string> = []
  // A final text gets a trailing period, which tells `line one.` from the partial `line one`.
  bindings.onTranscript(({ isFinal, text }) => heard.push(isFinal ? `${text}.` : text))
  bindings.onParticipantEvent(({ isHost, kind, label }) => heard.push(`${kind} ${label}${isHost ? " (host)" : ""}`))
  await local.run(detector.start)
  return { ...local, ...deps, bindings, detector, failing, heard, simulation }
}

test("a simulated meeting is detected, recorded and ended like a real one, without the real SDK", async () => {
  const { activeWindow, advance, bindings, control, detector, heard, resultOf, simulation } = await setUp()
  simulation.fire({ id: "w2" })
  // Takes the id from the detector instead of repeating `w2`, so the test also fails here if the
  // fired event didn't open a window.
  activeWindow.set(detector.openWindows()![0]!.id)
  expect(await resultOf(bindings.start(null))).toMatchObject({ captureMode: "local", captureWindowSource: "detected" })
  const seconds: Array<string> = []
  while (seconds.length < 5) {
    await advance(1000)
    // `splice(0)` empties the list, so each entry holds the events of one second.
    seconds.push(heard.splice(0).join(", "))
  }
  // Line one has its partials in seconds one and two, and its final in second three, behind Ben's
  // first partial. Ada's second line brings an update instead of a join.
  expect(seconds).toEqual([
    "join Ada (host), line one",
    "line one",
    "join Ben, line two, line one.",
    "line two",
    "update Ada (host), line three, line two.",
  ])

  simulation.fireEnded({ id: "w2" })
  expect(await resultOf(bindings.stop, 9000)).toMatchObject({ duration: 5000 })
  // Line three has had one partial, and the stop sends no final for it. The speakers leave in the
  // order in which they first spoke.
  expect(heard).toEqual(["leave Ada (host)", "leave Ben"])
  expect([detector.openWindows(), control.asked()]).toEqual([[], []])
})

test("muting silences the transcript and lowers the level, until the next start", async () => {
  const { advance, bindings, heard, resultOf, simulation } = await setUp()
  const levels = collect(bindings.onAudioLevel)
  await resultOf(bindings.start(null), 200)
  simulation.setMuted(true)
  await advance(2000)
  // The first frame has amplitude 0.15 and a muted one 0.002; the expected levels are four times
  // these values.
  expect([levels[0], levels.at(-1), heard]).toEqual([expect.closeTo(0.6, 3), expect.closeTo(0.008, 3), []])
  await resultOf(bindings.stop)
  await resultOf(bindings.start(null), 1000)
  // The new start clears the mute. Muted steps don't advance the script, so it still begins with
  // line one.
  expect(heard).toContain("line one")
})

test("the native stop fails according to the current mode", async () => {
  const { bindings, failing, resultOf } = await setUp()
  await resultOf(bindings.start(null))
  const stopAfter = (command: string, ms = 0) => {
    failing.mode = parseFailNativeStopCommand(command)
    return resultOf(bindings.stop, ms)
  }
  // The command is trimmed before it is compared, so the space and the newline don't matter.
  expect(await stopAfter(" reject\n")).toMatchObject({
    message: "stopRecording failed: ORVO_DEBUG_FAIL_NATIVE_STOP=reject: simulated native stop rejection",
  })
  expect(await stopAfter("timeout", 15_000)).toMatchObject({ message: "Timed out waiting for recording-ended event" })
  // The two failed stops never reached the synthetic capture, so its recording still runs and this
  // stop can end it.
  expect(await stopAfter("off")).toMatchObject({ sessionId: "rec" })
})

// The environment value must match exactly: ` reject` gives null here, although the command parser
// would accept it.
test.each([
  [false, "timeout", "timeout"],
  [false, " reject", null],
  [true, "reject", null],
])("packaged %s, the switch %j gives the mode %s", (isPackaged, env, mode) => {
  expect(resolveFailNativeStopMode({ isPackaged, env })).toBe(mode)
})

test("the signal simulates a call in the default window, and the sentinel file in the window that it describes", () => {
  const handlers = new Map<string, () => void>()
  const on = (name: string) => (handler: () => void) => {
    handlers.set(name, handler)
    return () => void handlers.delete(name)
  }
  // The first two have the accepted shapes, wrapped and bare. The other three don't decode: a
  // title may be absent but not null, and neither empty text nor null is a window.
  const sentinels = ['{"window":{"id":"w2","title":"Demo"}}', '{"id":"w3"}', '{"id":"w4","title":null}', "", null]
  const fired: Array<unknown> = []
  const install = (enabled: boolean) =>
    installMeetingSimulationTriggers({
      enabled,
      fire: (window) => fired.push(window),
      onSignal: on("signal"),
      watchSentinel: on("sentinel"),
      readSentinel: () => sentinels.shift() ?? null,
      log: () => {},
    })
  install(false)
  expect(handlers.size).toBe(0)

  const remove = install(true)
  // Counts down from the initial length, because each call takes one entry out of the array.
  for (let left = sentinels.length; left > 0; left--) handlers.get("sentinel")!()
  handlers.get("signal")!()
  // The three undecodable sentinels and the signal make the four default windows.
  expect(fired).toEqual([{ id: "w2", title: "Demo" }, { id: "w3" }, ...Array(4).fill(DEFAULT_SIMULATED_WINDOW)])
  remove()
  expect(handlers.size).toBe(0)
})

test("a mute command is a boolean or nothing", () => {
  const commands = ['{"muted":true}', '{"muted":false}', '{"muted":1}', null]
  // The number 1 isn't coerced to true.
  expect(commands.map(decodeMuteCommand)).toEqual([true, false, null, null])
})
