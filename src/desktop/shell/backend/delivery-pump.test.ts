import { Deferred, Effect, Fiber, Result } from "effect"
import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { type DeliveryPumpConfig, makeDeliveryPump } from "./delivery-pump.ts"

type Outcome = Result.Result<unknown, string>

const setUp = (queue: Array<string>, overrides: Partial<DeliveryPumpConfig<string, string>> = {}) => {
  const runtime = makeTestRuntime()
  const events: Array<string> = []
  const underWay: Array<Deferred.Deferred<Outcome>> = []
  const pump = makeDeliveryPump({
    queue,
    runFork: runtime.runFork,
    scheduleTimeout: runtime.scheduleTimeout,
    deliver: (item) => {
      events.push(`send ${item}`)
      underWay.push(Deferred.makeUnsafe())
      return Deferred.await(underWay.at(-1)!)
    },
    onSuccess: (item) => void events.push(`done ${item}`),
    onFailure: () => ({ disposition: "retry", delayMs: 1000 }),
    onFlushFailure: (item) => void events.push(`flush stopped at ${item}`),
    onDefect: ({ message }) => void events.push(`defect ${message}`),
    defectRetryMs: 5000,
    ...overrides,
  })
  const answer = (outcome: Effect.Effect<Outcome> = Effect.succeed(Result.void)) => {
    Deferred.doneUnsafe(underWay.shift()!, outcome)
    return runtime.advance(0)
  }
  return { ...runtime, pump, events, answer, fail: () => answer(Effect.succeed(Result.fail("no"))) }
}

test("a failing item blocks those behind it, and new items don't shorten its retry delay", async () => {
  const { advance, answer, events, fail, pump } = setUp(["a", "b"])
  pump.runPump()
  await fail()
  pump.runPump()
  await advance(999)
  expect(events).toEqual(["send a"])
  await advance(1)
  await answer()
  expect([events, pump.getInFlightItem()]).toEqual([["send a", "send a", "done a", "send b"], "b"])
})

test("skips heads, steps over deferred items, and is drained only when nothing is left", async () => {
  const queue = ["stale", "later", "a"]
  let deferred = "later"
  const { answer, events, pump } = setUp(queue, {
    shouldSkip: (item) => (item === "stale" ? "too old" : undefined),
    onSkip: (item, reason) => void events.push(`${item} is ${reason}`),
    shouldDefer: (item) => item === deferred,
    onDrained: () => void events.push("drained"),
  })
  pump.runPump()
  await answer()
  expect([events.splice(0), queue]).toEqual([["stale is too old", "send a", "done a"], ["later"]])
  deferred = ""
  pump.runPump()
  await answer()
  expect(events).toEqual(["send later", "done later", "drained"])
})

test("a closed gate keeps the chain and a flush from sending", async () => {
  const { events, pump, run } = setUp(["a"], { gate: () => false })
  pump.runPump()
  await run(pump.flush)
  expect(events).toEqual([])
})

test("flushes join the delivery under way and each other: nothing is sent or settled twice", async () => {
  const { answer, events, pump, run } = setUp(["a", "b"])
  pump.runPump()
  const flushes = [run(pump.flush), run(pump.flush)]
  await answer()
  await answer()
  await Promise.all(flushes)
  expect(events).toEqual(["send a", "done a", "send b", "done b"])
})

test("a flush waits for the delivery of an item that has left the queue", async () => {
  const queue = ["a", "b"]
  const { answer, events, pump, runFork } = setUp(queue)
  pump.runPump()
  queue.shift()
  runFork(pump.flush)
  expect(events).toEqual(["send a"])
  await answer()
  expect(events).toEqual(["send a", "send b"])
})

test("a flush waits for a settlement under way", async () => {
  const { advance, events, fail, pump, runFork } = setUp(["a"], { persist: Effect.sleep(10) })
  pump.runPump()
  await fail()
  runFork(pump.flush)
  expect(events).toEqual(["send a"])
  await advance(10)
  expect(events).toEqual(["send a", "send a"])
})

test("a flush cuts a retry delay short, stops at its first failure and leaves no timer", async () => {
  const { advance, events, fail, pump, run } = setUp(["a", "b"])
  pump.runPump()
  await fail()
  const flushed = run(pump.flush)
  await fail()
  await flushed
  await advance(60_000)
  expect(events).toEqual(["send a", "send a", "flush stopped at a"])
})

test("interrupting a flush also interrupts its waiters, keeps the item and frees the pump", async () => {
  const { events, pump, run, runFork } = setUp(["a"])
  const [first, second] = [runFork(pump.flush), runFork(pump.flush)]
  await run(Fiber.interrupt(first))
  expect((await run(Fiber.await(second)))._tag).toBe("Failure")
  pump.runPump()
  expect(events).toEqual(["send a", "send a"])
})

test("an outcome from before `invalidate` is not settled", async () => {
  const queue = ["a"]
  const { answer, events, pump } = setUp(queue)
  pump.runPump()
  pump.invalidate()
  await answer()
  expect([events, queue]).toEqual([["send a"], ["a"]])
})

test("starts again some time after a defect", async () => {
  const { advance, answer, events, pump } = setUp(["a"])
  pump.runPump()
  await answer(Effect.die("bug"))
  await advance(4999)
  expect(events).toEqual(["send a", "defect bug"])
  await advance(1)
  expect(events.at(-1)).toBe("send a")
})
