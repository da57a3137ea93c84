/*
 * Checks how the desktop runtime recovers when the SDK's sidecar process exits unexpectedly. Each
 * test builds a rig, makes the sidecar exit through `control`, and moves the clock with `advance`,
 * so waits of seconds or minutes are exact. Results are read from the settled `episodes`, from the
 * steps in `told`, from the calls that `control.asked()` lists, and from `detects()`, which tells
 * whether meeting detection is on. The rig has already initialized the SDK once, which is why the
 * lists of calls begin with "init".
 */
import { expect, test } from "vitest"
import { makeDetectingRuntime, makeLocalRuntime } from "./local-runtime.fixture.ts"

/**
 * These steps come before any waiting: after a crash they are complete while the SDK still has its
 * ten seconds.
 */
const ENDED = ["note exit", "end capture", "end recording"]

test("a clean exit ends the recording and restarts the runtime, without a probe", async () => {
  const { advance, control, detects, episodes, told } = await makeDetectingRuntime()
  await advance(7000)
  control.exit(0, "SIGTERM")
  await advance(0)
  expect(episodes).toEqual([{ code: 0, signal: "SIGTERM", clean: true, uptimeMs: 7000, exits: 1, recoveredBy: "app" }])
  expect([told, control.asked(), detects()]).toEqual([[...ENDED, "stop listening", "listen"], ["init", "init"], true])
})

// Without a sign-in the SDK still counts as recovered by the app, but detection was not on before
// the exit and stays off.
test("an exit before any sign-in restarts only the SDK", async () => {
  const { advance, control, detects, episodes, runtime } = await makeLocalRuntime()
  runtime.start()
  await advance(0)
  control.exit(0)
  await advance(0)
  expect([episodes, detects()]).toMatchObject([[{ recoveredBy: "app" }], false])
})

// "listDevices" is the probe for a running sidecar. It is asked at exactly 10,000 ms, and "init"
// follows only if it finds none.
test.each([
  [true, "sdk", ["listDevices"]],
  [false, "app", ["listDevices", "init"]],
])("after a crash the SDK has ten seconds; it restarts itself: %s", async (restarts, recoveredBy, asked) => {
  const { advance, control, detects, episodes, told } = await makeDetectingRuntime()
  control.exit(0, "SIGSEGV")
  if (restarts) control.restartSidecar()
  await advance(9999)
  expect([episodes, told]).toEqual([[], ENDED])
  await advance(1)
  expect([episodes, control.asked().slice(1), detects()]).toMatchObject([[{ recoveredBy, exits: 1 }], asked, true])
})

test("exits during the probes are one episode that ends the recording each time and gives up after three", async () => {
  const { advance, control, episodes, told } = await makeDetectingRuntime()
  control.setFault("listDevices", { afterMs: 1000 })
  // The sidecar is back at once, so a probe would find it running. Only the raised exit count
  // makes that answer worthless.
  const crash = (code: number) => {
    control.exit(code)
    control.restartSidecar()
  }
  crash(1)
  // Each probe takes a second, and each crash hits the middle of one: the probes run from 10 to 11
  // s, 21 to 22 s and 32 to 33 s, the crashes come at 10.5, 21.5 and 32.5 s. The last 500 ms let
  // the third probe finish, after which the app takes over.
  for (const ms of [10_500, 11_000, 11_000]) {
    await advance(ms)
    crash(2)
  }
  await advance(500)
  expect(episodes).toMatchObject([{ code: 1, exits: 4, recoveredBy: "app" }])
  expect(told.filter((what) => what === "end recording")).toHaveLength(4)
})

test("an exit while the app recovers is the next episode, and a further one is only logged", async () => {
  const { advance, control, episodes, logged, runtime } = await makeDetectingRuntime()
  control.setFault("listDevices", { afterMs: 3000 })
  // The probe after a wake holds the restart lock, so the recovery has decided and waits.
  runtime.rearmRecordingRuntime()
  // Code 0 is a clean exit, so its episode is decided without a wait. Code 7 is then kept as the
  // follow-up, and 8 finds that place taken, so the second episode still counts one exit.
  for (const code of [0, 7, 8]) control.exit(code)
  control.restartSidecar()
  await advance(60_000)
  expect(episodes).toMatchObject([
    { code: 0, exits: 1, recoveredBy: "app" },
    { code: 7, exits: 1, recoveredBy: "sdk" },
  ])
  expect(logged("exited unexpectedly")).toHaveLength(3)
})

type Rig = Awaited<ReturnType<typeof makeDetectingRuntime>>

test.each<[string, (rig: Rig) => unknown]>([
  ["a trigger", ({ resultOf, runtime }) => resultOf(runtime.ensureRecordingRuntime)],
  ["ten minutes have passed", ({ advance }) => advance(450_000)],
])("the fourth recovery in ten minutes leaves detection off until %s; later it recovers again", async (_, restore) => {
  const rig = await makeDetectingRuntime()
  const { advance, control, detects, episodes } = rig
  // The exits come at 0, 150, 300 and 450 s. The fourth finds three recoveries within the last 600
  // s and is refused.
  for (let exit = 0; exit < 4; exit++) {
    control.exit(0)
    await advance(150_000)
  }
  control.restartSidecar()
  expect(detects()).toBe(false)
  await restore(rig)
  expect(detects()).toBe(true)
  // With the trigger this exit comes at 600 s. The recovery at 0 s is then no longer inside the
  // window, which leaves two and allows another.
  control.exit(0)
  await advance(0)
  expect(episodes.map(({ recoveredBy }) => recoveredBy)).toEqual(["app", "app", "app", "none", "app"])
  expect(detects()).toBe(true)
})

test("the SDK is restarted when a start that was under way has failed, and again after a failed start-up", async () => {
  const { advance, call, control, detects, episodes } = await makeDetectingRuntime()
  // While a recording counts as active, the recovery only polls once a second, so 20 s pass
  // without a second "init".
  call.recording = true
  control.exit(0)
  await advance(20_000)
  expect(control.asked()).toEqual(["init"])
  call.recording = false
  control.setFault("init", { refuse: "no sidecar" })
  await advance(10_000)
  expect([episodes.map(({ recoveredBy }) => recoveredBy), detects()]).toEqual([["none"], false])
  control.setFault("init", null)
  await advance(15_000)
  expect(detects()).toBe(true)

  // This time no recording is in the way and only the start-up fails. Detection must come back
  // without another exit.
  control.setFault("init", { refuse: "no sidecar" })
  control.exit(0)
  await advance(10_000)
  control.setFault("init", null)
  await advance(15_000)
  expect(detects()).toBe(true)
})

test("the quit ends an open episode and ignores further exits", async () => {
  const { control, episodes, resultOf, advance, runtime, told } = await makeDetectingRuntime()
  // The crash opens an episode that is still in its ten-second wait when the quit interrupts it,
  // so it never settles and no probe is asked.
  control.exit(1)
  await resultOf(runtime.beginShutdown)
  control.exit(0)
  await advance(60_000)
  expect([episodes, told, control.asked()]).toEqual([[], ENDED, ["init"]])
})
