// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { CaptureLevelMeter } from "./capture-level-meter.tsx"

test("the bars move for speech, but only twice a second while the window doesn't have the focus", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] })
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false)
  onTestFinished(() => {
    cleanup()
    vi.useRealTimers()
    hasFocus.mockRestore()
  })
  const untilNextFrame = () => {
    const before = performance.now()
    vi.advanceTimersToNextTimer()
    return performance.now() - before
  }
  render(<CaptureLevelMeter active level={0.5} />)
  expect(untilNextFrame()).toBe(500)
  hasFocus.mockReturnValue(true)
  act(() => void fireEvent.focus(window))
  untilNextFrame()
  expect(untilNextFrame()).toBe(50)
})
