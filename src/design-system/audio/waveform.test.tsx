// @vitest-environment happy-dom
import { cleanup, render } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { Waveform, type WaveformProps } from "./waveform.tsx"

// The animation reads `performance.now` and waits on `setTimeout`, so both are faked and advance
// together.
beforeEach(() => void vi.useFakeTimers({ toFake: ["performance", "setTimeout", "clearTimeout"] }))
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Shorter than the animation's own 50 ms, so several levels arrive between two drawn frames.
 */
const FRAME_MS = 16

const start = (first: Partial<WaveformProps> = {}) => {
  let props: WaveformProps = { active: true, ...first }
  const { container, rerender, unmount } = render(<Waveform {...props} />)
  // Changes accumulate: each call merges into the props of the one before.
  const set = (changes: Partial<WaveformProps>) => rerender(<Waveform {...(props = { ...props, ...changes })} />)
  // Turns the scale back into pixels of the full height of 12, rounded to a tenth: `scaleY(0.25)`
  // gives 3.
  const heights = () =>
    [...container.querySelectorAll<HTMLElement>("span span")].map(
      ({ style }) => Math.round(120 * Number(/scaleY\((.+)\)/.exec(style.transform)?.[1])) / 10,
    )
  /** Plays a level that varies slightly, as real sound does, and returns the lowest and the highest bar height. */
  const sound = (level: number, ms: number) => {
    const seen: Array<number> = []
    for (let frame = 0; frame * FRAME_MS < ms; frame++) {
      // Alternating by 1% renews the time of the last change. A constant level would count as
      // stale after two seconds.
      set({ level: level * (1 + (frame % 2) / 100) })
      vi.advanceTimersByTime(FRAME_MS)
      seen.push(...heights())
    }
    return [Math.min(...seen), Math.max(...seen)]
  }
  return { set, heights, sound, unmount }
}
const asksForFrames = () => vi.getTimerCount() > 0

// Reduced motion halves the swing: 3 + (12 - 3) * 0.5 = 7.5.
test.each([
  [{}, false, [3, 12]],
  [{ restHeight: 10 }, false, [10, 12]],
  [{}, true, [3, 7.5]],
])("with %j and reduced motion %s, speech at any volume moves the bars between %j", (props, matches, range) => {
  vi.spyOn(window, "matchMedia").mockReturnValue(Object.assign(new EventTarget(), { matches }) as MediaQueryList)
  const { sound } = start(props)
  expect(sound(0.05, 1500)).toEqual(range)
})

test("after speech the bars sink slowly, and no frame is drawn at rest", () => {
  const { heights, sound } = start()
  sound(0.003, 500)
  expect(asksForFrames()).toBe(false)
  sound(0.3, 1000)
  // The gate holds for 250 ms, then the bars sink with a time constant of 450 ms. After 700 ms
  // about 37% of the swing is left.
  sound(0.003, 700)
  expect(Math.max(...heights())).toBeGreaterThan(5)
  sound(0.003, 2000)
  expect([heights(), asksForFrames()]).toEqual([[3, 3, 3, 3], false])
})

test("the noise floor also adapts while the bars are at rest", () => {
  const { sound } = start()
  // Each level stays below the opening threshold, which is 0.01 at first and then twice the floor
  // learned so far: 0.015 is under 0.018, and 0.025 under 0.03. The floor ends near 0.025, so
  // 0.045 stays silent and 0.06 opens the gate.
  for (const level of [0.009, 0.015, 0.025]) sound(level, 4000)
  expect(sound(0.045, 100)).toEqual([3, 3])
  sound(0.06, 100)
  expect(asksForFrames()).toBe(true)
})

test("a loud level that doesn't change counts as silence, also when a quiet one follows", () => {
  const { heights, set } = start({ level: 0.8 })
  vi.advanceTimersByTime(1900)
  expect(Math.max(...heights())).toBeGreaterThan(10)
  // Setting the same level again must not renew the time of its last change.
  set({ level: 0.8 })
  vi.advanceTimersByTime(2600)
  expect([heights(), asksForFrames()]).toEqual([[3, 3, 3, 3], false])
  // The old 0.8 must not reach the gate now. `catchUp` goes no further than the moment when the
  // level became stale, and that has already been stepped past.
  set({ level: 0 })
  expect(asksForFrames()).toBe(false)
})

test.each([
  [{ frozen: true }, { frozen: false }],
  [{ active: false }, { active: true }],
])("%j puts the bars at rest at once, until %j", (off, on) => {
  const { heights, set, sound } = start()
  sound(0.3, 500)
  set(off)
  expect([sound(0.3, 100), asksForFrames()]).toEqual([[3, 3], false])
  set(on)
  // With an attack constant of 120 ms, 300 ms cover about 92% of the rise.
  vi.advanceTimersByTime(300)
  expect(Math.max(...heights())).toBeGreaterThan(8)
})

test("nothing runs while the page is hidden or after the waveform has unmounted", () => {
  const setHidden = (hidden: boolean) => {
    vi.spyOn(document, "hidden", "get").mockReturnValue(hidden)
    document.dispatchEvent(new Event("visibilitychange"))
  }
  const { sound, unmount } = start()
  sound(0.3, 500)
  setHidden(true)
  sound(0.3, 100)
  expect(asksForFrames()).toBe(false)
  setHidden(false)
  expect(asksForFrames()).toBe(true)
  unmount()
  // Fails if the visibility listener outlives the component, since it would start the frames
  // again.
  setHidden(false)
  expect(asksForFrames()).toBe(false)
})
