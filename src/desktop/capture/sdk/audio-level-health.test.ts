/*
 * Plays sequences of level samples and recording switches into the health check and compares its
 * reports in order.
 */
import { expect, test } from "vitest"
import { makeAudioLevelHealth } from "./audio-level-health.ts"

// A sample before "on" doesn't count, and a second one isn't reported again. A repeated "on" or
// "off" changes nothing, and each new recording starts unheard.
test.each([
  ["on level level on level off", ["alive"]],
  ["level on on off off", ["silent"]],
  ["on level off on off on level", ["alive", "silent", "alive"]],
])("%s reports %j", (steps, expected) => {
  const reports: Array<string> = []
  const health = makeAudioLevelHealth({
    onStreamAlive: () => reports.push("alive"),
    onSilentRecording: () => reports.push("silent"),
  })
  for (const step of steps.split(" ")) {
    if (step === "level") health.notifySample()
    else health.notifyRecordingChanged(step === "on")
  }
  expect(reports).toEqual(expected)
})
