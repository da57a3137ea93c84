/*
 * Drives the tracker through a signal before any capture and through two captures, to check the
 * log limit and the deduplication of stopped streams together.
 */
import { expect, test, vi } from "vitest"
import { makeCaptureHealthTracker } from "./capture-health-tracker.ts"

test("logs fifty signals of a capture, counts the rest, and reports each stopped stream once for each capture", () => {
  const observers = {
    onSignal: vi.fn<() => void>(),
    onSignalsSuppressed: vi.fn<() => void>(),
    onCaptureStopped: vi.fn<() => void>(),
  }
  const tracker = makeCaptureHealthTracker(observers)
  // No capture is live yet, so this is logged but not reported as a stop.
  tracker.recordSystemAudioStatus("denied")
  tracker.notifySessionChanged("first")
  for (let count = 0; count < 51; count++) tracker.recordSystemAudioStatus("granted")
  tracker.notifySessionChanged("first")
  for (const status of ["denied", "restricted"]) tracker.recordSystemAudioStatus(status)
  tracker.notifySessionChanged("second")
  tracker.recordSystemAudioStatus("denied")

  expect(observers.onSignal).toHaveBeenCalledTimes(1 + 50 + 1)
  // The first capture gets 51 + 2 = 53 signals, 3 beyond the limit of 50. Repeating its id resets
  // nothing.
  expect(observers.onSignalsSuppressed.mock.calls).toEqual([[{ sessionId: "first", suppressed: 3 }]])
  expect(observers.onCaptureStopped.mock.calls).toEqual(
    ["first", "second"].map((sessionId) => [{ sessionId, media: "audio", source: "system-audio" }]),
  )
})
