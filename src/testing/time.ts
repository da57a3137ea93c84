import { act } from "@testing-library/react"
import { onTestFinished, vi } from "vitest"

/** Stops the clock until the running test ends, without stopping requests. Returns the function that advances it. */
export const stopClock = () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] })
  onTestFinished(() => void vi.useRealTimers())
  return (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
}

/**
 * The delays of the timeouts set from now until the running test ends. Don't use `vi.spyOn` on a stopped clock: the
 * runner restores every spy once more after the file, which leaves the stopped `setTimeout` to the files that follow.
 */
export const recordTimeouts = (): ReadonlyArray<number> => {
  const delays: Array<number> = []
  const before = globalThis.setTimeout
  const recording = new Proxy(before, {
    apply: (set, self, args) => (delays.push(args[1]), Reflect.apply(set, self, args)),
  })
  globalThis.setTimeout = recording
  onTestFinished(() => {
    // A test that has restarted its clock has the real function back, and `before` is the stopped one.
    if (globalThis.setTimeout === recording) globalThis.setTimeout = before
  })
  return delays
}

/** A promise would be taken for "done" whatever its result. */
type NoPromise<A> = A extends PromiseLike<unknown> ? never : A

/** Like `waitFor`, without the timers that a test may have stopped. */
export const until = async <A>(isDone: () => A & NoPromise<A>): Promise<void> => {
  const end = performance.now() + 10_000
  while (!isDone()) {
    if (performance.now() > end) throw new Error(`Never came true: ${isDone}`)
    await act(() => new Promise((resolve) => setImmediate(resolve)))
  }
}
