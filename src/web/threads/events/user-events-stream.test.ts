// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest"
import type { SseCallbacks } from "#web/api/streams/subscribe-sse.ts"
import { followUserEvents } from "./user-events-stream.ts"

/**
 * A bare request to read the list again, which is also what a frame that isn't JSON turns into.
 */
const CHANGE = { workspaceListChanged: false }

/** Every random delay is its upper bound. */
const follow = () => {
  // Must come before the stream is followed, so that its timers and `Date.now()` run on the fake
  // clock.
  vi.useFakeTimers()
  const streams: Array<SseCallbacks> = []
  const heard: Array<unknown> = []
  const close = vi.fn<() => void>()
  const stop = followUserEvents({
    // Each attempt adds its callbacks, so the length counts attempts and the last entry is the
    // current stream.
    subscribe: (_url, callbacks) => (streams.push(callbacks), { close }),
    random: () => 1,
    onThreadListChange: (change) => heard.push(change),
    onNavEvent: (event) => heard.push(event),
  })
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
  })
  const stream = () => streams.at(-1)!
  /** Breaks the stream, and gives the time until the next attempt. */
  const breakAndWait = (): number => {
    const [since, attempts] = [Date.now(), streams.length]
    stream().onError?.("down")
    // Moves in whole seconds and ends after sixty, so a missing attempt gives 60,000 instead of an
    // endless loop.
    for (let second = 0; second < 60 && streams.length === attempts; second++) vi.advanceTimersByTime(1000)
    return Date.now() - since
  }
  return { heard, close, stop, stream, breakAndWait, attempts: () => streams.length }
}

// A bad `created` costs only that field, while a title event without its title is dropped
// altogether.
test.each([
  ["not JSON", [CHANGE]],
  ['{"type":"thread_list_changed"}', [CHANGE]],
  ['{"workspaceListChanged":true}', [{ workspaceListChanged: true }]],
  ['{"type":"thread_list_changed","created":{"threadId":1}}', [CHANGE]],
  ['{"type":"pins_changed"}', [{ type: "pins_changed" }]],
  ['{"type":"thread_titled","threadId":"t1"}', []],
])("the frame %s", (data, expected) => {
  const { heard, stream } = follow()
  stream().onEvent(data)
  expect(heard).toEqual(expected)
})

test("a first open after a failure doesn't claim that nothing was missed", () => {
  const { breakAndWait, heard, stream } = follow()
  breakAndWait()
  // Nothing was open before, but an attempt has failed, so the report comes at once and lacks
  // `isFirstOpen`.
  stream().onOpen?.()
  expect(heard).toEqual([CHANGE])
})

test("reopenings soon after a refresh share one, ten seconds after it", () => {
  const { breakAndWait, heard, stream } = follow()
  stream().onOpen?.()
  for (const delay of [1000, 2000]) {
    expect(breakAndWait()).toBe(delay)
    stream().onOpen?.()
  }
  // The first open refreshes at 0 s. The reopening at 1 s sets a timer for the 9 s that remain,
  // and the one at 3 s finds it waiting. This leads to 9999 ms, just before it fires.
  vi.advanceTimersByTime(6999)
  expect(heard).toEqual([{ ...CHANGE, isFirstOpen: true }])
  vi.advanceTimersByTime(60_000)
  expect(heard.slice(1)).toEqual([CHANGE])
})

test("the delay doubles up to 30 s; an event or a lasting stream brings it back", () => {
  const { breakAndWait, stream } = follow()
  expect(Array.from({ length: 7 }, breakAndWait)).toEqual([1000, 2000, 4000, 8000, 16_000, 30_000, 30_000])
  stream().onEvent("{}")
  expect(breakAndWait()).toBe(1000)
  stream().onOpen?.()
  vi.advanceTimersByTime(10_000)
  // Without the reset by the ten open seconds, this delay would be 2000.
  expect(breakAndWait()).toBe(1000)
})

test("a window that becomes visible refreshes only after 30 s, and a stopped stream does nothing more", () => {
  const { attempts, close, heard, stop, stream } = follow()
  const becomeVisibleAfter = (ms: number) => {
    vi.advanceTimersByTime(ms)
    document.dispatchEvent(new Event("visibilitychange"))
    return heard.length
  }
  stream().onOpen?.()
  // The open refreshed at 0 s, so 20 s is too early and 40 s is late enough.
  expect([becomeVisibleAfter(20_000), becomeVisibleAfter(20_000)]).toEqual([1, 2])

  stream().onDone?.()
  stop()
  expect([becomeVisibleAfter(60_000), attempts(), close.mock.calls.length]).toEqual([2, 1, 1])
})
