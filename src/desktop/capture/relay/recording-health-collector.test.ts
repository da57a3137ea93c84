/*
 * Feeds the collector capture states and troubles in different orders, to check which of them
 * count, how segments are combined and where one recording ends and the next begins.
 */
import { expect, test } from "vitest"
import type { CaptureSessionState } from "#contract/capture/capture-session.ts"
import { makeTranscriptProgressionCounters } from "../sdk/utterances/transcript-progression-counters.ts"
import { makeRecordingHealthCollector } from "./recording-health-collector.ts"

const AUDIO_STOPPED = { media: "audio", source: "stream", state: "stopped", windowId: "w" } as const

/**
 * `startedAt` is what tells recordings apart. With the default of 0, different ids are segments of
 * the same recording.
 */
const setUp = () => {
  const health = makeRecordingHealthCollector()
  const observe = (id: string, state: CaptureSessionState, startedAt = 0) =>
    health.observeCaptureState({ id, state, startedAt: new Date(startedAt), meetingContext: null })
  return { health, observe }
}

const progression = (events: number) => ({
  ...makeTranscriptProgressionCounters().snapshot(),
  events,
  peakEventsPerSecond: events,
})

test("adds up the segments of a call, and counts only the sidecar's exit while it is paused", () => {
  const { health, observe } = setUp()
  const trouble = () => {
    health.noteAudioLevelSample()
    health.noteSdkFault()
    health.noteRuntimeExit()
    health.noteCaptureHealth(AUDIO_STOPPED)
  }
  observe("first", "capturing")
  trouble()
  health.recordTranscriptProgression("first", progression(1))
  observe("first", "paused")
  trouble()
  // A video stream would be a second entry if stops counted during a pause, so the expected count
  // of 1 shows that they don't.
  health.noteCaptureHealth({ ...AUDIO_STOPPED, media: "video" })
  observe("second", "capturing")
  trouble()
  observe("second", "stopped")
  trouble()
  // A later snapshot replaces the segment's earlier one: the total is 3 + 4 = 7, without the first
  // 1. The peak is the larger of the two, 4, not their sum.
  health.recordTranscriptProgression("first", progression(3))
  health.recordTranscriptProgression("second", progression(4))

  expect(health.take()).toMatchObject({
    captureSegments: 2,
    audioLevelSamples: 2,
    sdkFaults: 2,
    runtimeExits: 3,
    streamsStoppedMidCapture: 1,
    transcriptEvents: 7,
    peakEventsPerSecond: 4,
  })
  expect(health.take()).toBeNull()
})

// Zero is a valid duration. One that is negative or beyond the limit becomes null, while the
// stop's reason is kept.
test.each([
  [0, 0],
  [-1, null],
  [31_536_001, null],
])("reports a duration of %i s as %s", (durationSeconds, reported) => {
  const { health, observe } = setUp()
  observe("first", "capturing")
  health.noteStop({ reason: "suspend", durationSeconds })
  expect(health.take()).toMatchObject({ stopReason: "suspend", lastSegmentDurationSeconds: reported })
})

test("a recording whose figures were never taken doesn't add to the next", () => {
  const { health, observe } = setUp()
  observe("first", "capturing")
  observe("first", "stopped")
  // The different start time begins a new tally. With the same one, the count of segments would be
  // 2.
  observe("second", "capturing", 5000)
  expect(health.take()).toMatchObject({ captureSegments: 1 })
})
