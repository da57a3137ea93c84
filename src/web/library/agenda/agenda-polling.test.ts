/*
 * Checks the polling interval for combinations of facts, and how long and for how many threads the
 * watch memory keeps a followed call.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { meetingAgendaPollMs } from "./agenda-polling.ts"
import { AGENDA_WATCH_MAX, AGENDA_WATCH_TTL_MS, makeWatchMemory } from "./watch-memory.ts"

// Each case names only the facts that differ from the defaults below. The first sets `hasError`
// too, to show that a known phase is decided before the error.
test.for([
  [{ phase: "final", hasError: true, watchedOrRecent: true }, null],
  [{ phase: "final", watched: true, watchedOrRecent: true }, 10_000],
  [{ phase: "live" }, 5000],
  [{ phase: "prep" }, 30_000],
  [{ phase: "prep", watchedOrRecent: true }, 5000],
  [{ watchedOrRecent: true }, null],
  [{ watched: true, watchedOrRecent: true }, 10_000],
  [{ hasError: true }, 5000],
] as const)("with %j the agenda is polled every %j ms", ([facts, ms]) => {
  expect(
    meetingAgendaPollMs({ phase: undefined, hasError: false, watched: false, watchedOrRecent: false, ...facts }),
  ).toBe(ms)
})

const memoryOnStoppedClock = () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] })
  onTestFinished(() => void vi.useRealTimers())
  return makeWatchMemory()
}

test("a thread is remembered for six hours from the end of its call", () => {
  const memory = memoryOnStoppedClock()
  memory.follow("a", true, false)
  // Counted from the first `follow`, the time would already be up here. It must start with the
  // `false` that ends the call.
  vi.advanceTimersByTime(2 * AGENDA_WATCH_TTL_MS)
  memory.follow("a", false, false)
  vi.advanceTimersByTime(AGENDA_WATCH_TTL_MS - 1)
  expect(memory.has("a")).toBe(true)
  vi.advanceTimersByTime(1)
  expect(memory.has("a")).toBe(false)
})

test("a thread is forgotten when its agenda is final, or when it is the oldest of too many", () => {
  const memory = memoryOnStoppedClock()
  // `<=` follows one thread too many, which pushes out "0". "2" then goes because it is final, and
  // "1" stays.
  for (let index = 0; index <= AGENDA_WATCH_MAX; index++) memory.follow(String(index), true, false)
  memory.follow("2", true, true)
  expect(["0", "1", "2"].map(memory.has)).toEqual([false, true, false])
})
