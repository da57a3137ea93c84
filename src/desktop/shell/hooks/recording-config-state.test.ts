import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeRecordingConfigState } from "./recording-config-state.ts"

test("the kill switch stops a recording each time it is switched on, and stays on if the stop fails", async () => {
  const { logged, run } = makeTestRuntime()
  const state = makeRecordingConfigState({ stopActiveRecording: () => Effect.fail("stuck") })
  const seen = [`${state.isRecordingEnabled()}`]
  for (const recordingEnabled of [false, false, true, false]) {
    await run(state.set({ recordingEnabled }))
    seen.push(`${state.isRecordingEnabled()} ${logged("failed to stop active recording on kill-switch").length}`)
  }
  expect(seen).toEqual(["true", "false 1", "false 1", "true 1", "false 2"])
})
