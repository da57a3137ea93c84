/*
 * Tests the speech gate as a pure function: state, time and elapsed time are passed by hand, so no
 * clock or audio is needed.
 */
import { expect, test } from "vitest"
import { advanceSpeechGate, boundLevel, FRESH_SPEECH_GATE, type SpeechGate } from "./speech-gate.ts"

const quietAt = (noiseFloor: number): SpeechGate => ({ ...FRESH_SPEECH_GATE, noiseFloor })

// Twice a floor of 0.004 is 0.008, so the absolute minimum of 0.01 applies; twice 0.02 is 0.04. A
// level equal to the threshold isn't speech yet.
test.each([
  [0.004, 0.01, false],
  [0.004, 0.02, true],
  [0.02, 0.04, false],
  [0.02, 0.041, true],
])("over a floor of %d a level of %d is speech: %s", (floor, level, speaking) => {
  expect(advanceSpeechGate(quietAt(floor), level, 0, 0, false).speaking).toBe(speaking)
})

// The gap that starts at 1000 is cancelled by 0.007 at 1245, just above the lower threshold of
// 0.006. The next starts at 1250 and closes the gate at exactly 1500.
test("speech continues between the thresholds and through a gap of 240 ms, and ends after a gap of 250 ms", () => {
  const steps = [
    [0, 0.5],
    [10, 0.008],
    [1000, 0.006],
    [1240, 0],
    [1245, 0.007],
    [1250, 0],
    [1499, 0],
    [1500, 0],
  ] as const
  let gate = quietAt(0)
  const speaking = steps.map(([time, level]) => (gate = advanceSpeechGate(gate, level, time, 0, false)).speaking)
  expect(speaking).toEqual([true, true, true, true, true, true, true, false])
})

test.each([
  ["starts low even amid speech", FRESH_SPEECH_GATE, 0.5, 0, false, 0.006],
  ["falls at once", quietAt(0.02), 0.001, 16, false, 0.001],
  ["rises by 0.003 a second", quietAt(0.02), 0.5, 1000, false, 0.023],
  ["never passes the level", quietAt(0.02), 0.021, 1000, false, 0.021],
  ["ignores a stale level", quietAt(0.02), 0, 16, true, 0.02],
])("the noise floor %s", (_what, gate, level, dt, stale, floor) => {
  expect(advanceSpeechGate(gate, level, 0, dt, stale).noiseFloor).toBeCloseTo(floor, 9)
})

test("levels are clamped to between 0 and 1", () => {
  expect([1.5, -0.2, Number.NaN, Infinity, 0.3].map(boundLevel)).toEqual([1, 0, 0, 0, 0.3])
})
