import type { Effect } from "effect"
import { describe, expect, test } from "vitest"
import { collect, makeLocalSdk } from "./local-sdk.fixture.ts"
import { isCleanExit, makeRecallSdk } from "./recall-sdk.ts"

const OPTIONS = { apiUrl: "https://sdk.example" }

describe("start-up", () => {
  test("gives the module the address under both of its names", async () => {
    const { module, run } = makeLocalSdk()
    const given: Array<unknown> = []
    await run(makeRecallSdk({ ...module, init: async (options) => given.push(options) }).init(OPTIONS))
    expect(given).toEqual([{ ...OPTIONS, api_url: OPTIONS.apiUrl, acquirePermissionsOnStartup: [] }])
  })

  test("stops a half-started sidecar, retries once, and doesn't report the exit that this caused", async () => {
    const { control, logged, recallSdk, resultOf } = makeLocalSdk()
    await resultOf(recallSdk.init(OPTIONS))
    const exits = collect(recallSdk.onUnexpectedExit)
    control.setFault("init", { refuse: "port in use", once: true })
    expect(await resultOf(recallSdk.init(OPTIONS))).toBeUndefined()
    expect(control.asked()).toEqual(["init", "init", "shutdown", "init"])
    expect([exits, logged("did not report exit")]).toEqual([[], []])
    control.exit(1)
    expect(exits).toHaveLength(1)
  })

  test("fails with the second error, after two teardowns with a time limit, although the module hangs", async () => {
    const { advance, begin, control, logged, recallSdk } = makeLocalSdk()
    control.setFault("init", { refuse: "first" })
    control.setFault("shutdown", "hang")
    const init = begin(recallSdk.init(OPTIONS))
    control.setFault("init", { refuse: "second" })
    await advance(25_999)
    expect(init.result).toBe("pending")
    await advance(1)
    expect(init.result).toMatchObject({ message: "Recall SDK init failed: Error: second" })
    expect(logged("Recall SDK sidecar did not report exit before re-init")).toHaveLength(2)
    expect(control.listenerCount("shutdown")).toBe(1)
  })
})

test.each([
  ["init", 66_000],
  ["prepareDesktopAudioRecording", 20_000],
  ["startRecording", 20_000],
  ["stopRecording", 20_000],
] as const)("gives up on a hanging %s after %i ms", async (name, limitMs) => {
  const { advance, begin, control, recallSdk } = makeLocalSdk()
  control.setFault(name, "hang")
  const request: Effect.Effect<unknown, unknown> = recallSdk[name]({ ...OPTIONS, windowId: "w", uploadToken: "token" })
  const running = begin(request)
  await advance(limitMs - 1)
  expect(running.result).toBe("pending")
  await advance(1)
  expect(running.result).toMatchObject({ message: `Recall SDK ${name} timed out` })
})

test("reports every exit with the time since the last, but none after a shutdown", async () => {
  const { advance, control, recallSdk, resultOf } = makeLocalSdk()
  const exits = collect(recallSdk.onUnexpectedExit)
  control.exit(1)
  await resultOf(recallSdk.init(OPTIONS), 4000)
  control.exit(0, "SIGSEGV")
  await advance(500)
  control.exit(0)
  control.restartSidecar()
  await resultOf(recallSdk.shutdown())
  expect(exits).toEqual([
    { code: 0, signal: "SIGSEGV", clean: false, uptimeMs: 4000 },
    { code: 0, signal: "", clean: true, uptimeMs: 500 },
  ])
})

test.each([
  [1, "", false],
  [1, "SIGTERM", true],
  [130, "SIGINT", true],
  [0, "SIGKILL", false],
])("an exit with code %i and signal %j is clean: %s", (code, signal, clean) => {
  expect(isCleanExit({ code, signal })).toBe(clean)
})

test.each([
  ["answers", null, true],
  ["refuses for a reason of its own", { refuse: "no devices" }, true],
  ["says that it is gone", { refuse: "The Desktop SDK is not started or is no longer accepting commands" }, false],
  ["is silent for five seconds", "hang", false],
] as const)("an SDK that %s counts as running or not", async (_, fault, running) => {
  const { control, recallSdk, resultOf } = makeLocalSdk()
  await resultOf(recallSdk.init(OPTIONS))
  control.setFault("listDevices", fault)
  expect(await resultOf(recallSdk.isRunning(), 5000)).toBe(running)
})

describe("shutdown during a start-up", () => {
  test("waits for it, also when its task was interrupted", async () => {
    const { begin, control, recallSdk, resultOf } = makeLocalSdk()
    control.setFault("init", { afterMs: 2000 })
    begin(recallSdk.init(OPTIONS)).interrupt()
    expect(await resultOf(recallSdk.shutdown(), 2000)).toBeUndefined()
    expect(await resultOf(recallSdk.isRunning())).toBe(false)
  })

  test("gives it half of the ten seconds, and the module the rest", async () => {
    const { advance, begin, control, recallSdk } = makeLocalSdk()
    control.setFault("init", "hang")
    control.setFault("shutdown", "hang")
    begin(recallSdk.init(OPTIONS))
    const shutdown = begin(recallSdk.shutdown())
    await advance(4999)
    expect(control.asked()).toEqual(["init"])
    await advance(5000)
    expect([control.asked(), shutdown.result]).toEqual([["init", "shutdown"], "pending"])
    await advance(1)
    expect(shutdown.result).toMatchObject({ message: "Recall SDK shutdown timed out" })
  })
})
