import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeListenerRegistry } from "../../common/listener-registry.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makePowerHook } from "./power-hook.ts"

test("sleep ends a recording; on waking, the network is reset first, and nothing waits for the token", async () => {
  const { advance, run, runFork, scheduleTimeout } = makeTestRuntime()
  const [resume, suspend] = [makeListenerRegistry(), makeListenerRegistry()]
  const steps: Array<string> = []
  const note = (step: string) => Effect.sync(() => void steps.push(step))
  const hook = makePowerHook({
    subscribeResume: resume.add,
    subscribeSuspend: suspend.add,
    resetNetwork: (onReset) => scheduleTimeout(onReset, 10),
    requestToken: () => Effect.andThen(note("token"), Effect.never),
    rearmRecordingRuntime: () => steps.push("rearm"),
    catchUp: () => steps.push("catch up"),
    endActiveRecordingForSuspend: () => note("end"),
    runFork,
  })
  await run(hook.initialize)
  suspend.emit()
  resume.emit()
  expect(steps).toEqual(["end"])
  await run(hook.shutdown)
  suspend.emit()
  resume.emit()
  await advance(10)
  expect(steps).toEqual(["end", "token", "rearm", "catch up"])
})
