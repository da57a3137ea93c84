// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { CaptureLevelMeter } from "./capture-level-meter.tsx"

test("the bars move for speech only while the window has the focus", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false)
  onTestFinished(() => {
    cleanup()
    vi.useRealTimers()
    hasFocus.mockRestore()
  })
  const { rerender } = render(<CaptureLevelMeter active level={0.5} />)
  expect(vi.getTimerCount()).toBe(0)
  hasFocus.mockReturnValue(true)
  act(() => void fireEvent.focus(window))
  expect(vi.getTimerCount()).toBe(1)
  hasFocus.mockReturnValue(false)
  act(() => void fireEvent.blur(window))
  rerender(<CaptureLevelMeter active level={0.6} />)
  expect(vi.getTimerCount()).toBe(0)
})
