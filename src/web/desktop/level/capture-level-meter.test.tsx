// @vitest-environment happy-dom
import { cleanup, render } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { CaptureLevelMeter } from "./capture-level-meter.tsx"

test("the bars move 20 times a second for speech, also while the call's window has the focus", () => {
  // `performance` is faked along with the timers, so that the time measured below follows the fake
  // clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] })
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false)
  onTestFinished(() => {
    cleanup()
    vi.useRealTimers()
    hasFocus.mockRestore()
  })
  render(<CaptureLevelMeter active level={0.5} />)
  const before = performance.now()
  // Jumps to the next timer, however far away it is, so the difference is the meter's own
  // interval: 1000 ms / 20 = 50 ms.
  vi.advanceTimersToNextTimer()
  expect(performance.now() - before).toBe(50)
})
