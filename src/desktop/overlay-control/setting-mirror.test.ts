import { Effect } from "effect"
import { expect, it } from "vitest"
import { makeTestRuntime } from "../common/test-runtime.fixture.ts"
import { makePillAlwaysVisible } from "./pill/pill-always-visible.ts"
import { makeOverlayCaptureVisibility } from "./windows/overlay-capture-visibility.ts"

const reads = (...answers: Array<Effect.Effect<boolean, string>>) => Effect.suspend(() => answers.shift()!)
const slowly = (value: boolean) => Effect.delay(Effect.succeed(value), 100)

it("follows the latest read and keeps its value when one fails", async () => {
  const { advance, logged, runFork } = makeTestRuntime()
  const changes: Array<boolean> = []
  const { refresh, reset } = makePillAlwaysVisible({
    readSetting: reads(slowly(false), Effect.succeed(true), Effect.succeed(true), Effect.fail("offline")),
    onChange: (enabled) => changes.push(enabled),
  })
  for (let read = 0; read < 4; read++) runFork(refresh)
  await advance(100)
  expect([changes, logged("Failed to refresh pill always-visible setting").length]).toEqual([[true], 1])
  reset()
  expect(changes).toEqual([true, false])
})

it("doesn't keep a user's setting after their session has ended", async () => {
  const { advance, runFork } = makeTestRuntime()
  const visibility = makeOverlayCaptureVisibility({ readSetting: reads(Effect.succeed(true), slowly(true)) })
  runFork(visibility.refresh)
  expect(visibility.isVisible()).toBe(true)
  runFork(visibility.refresh)
  visibility.reset()
  await advance(100)
  expect(visibility.isVisible()).toBe(false)
})
