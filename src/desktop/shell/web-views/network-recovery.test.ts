/*
 * Checks when the network is reset, which steps a reset takes and in what order. Fake sessions and
 * a fake token wait write each step into the shared `steps` list, and a manual clock drives the
 * exhaustion watchdog. The tests trigger resets through watchdog reports or the two reset
 * operations, and read the list afterwards.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { EXHAUSTION_FAILURE_CLASS, withExhaustionReport } from "./exhaustion-watchdog.ts"
import { makeNetworkRecovery } from "./network-recovery.ts"

const setUp = () => {
  const runtime = makeTestRuntime(0)
  const steps: Array<string> = []
  const session = (name: string) => ({
    closeAllConnections: async () => {
      steps.push(`close ${name}`)
      // The step is recorded before it fails, so the tests can see both that it ran and that the
      // later steps still follow.
      if (name === "api") throw new Error("stuck")
    },
    clearHostResolverCache: async () => void steps.push(`clear ${name}`),
  })
  const sessions = { default: session("pages"), mainApi: session("api") }
  const recovery = makeNetworkRecovery({
    sessions,
    grantsSettled: Effect.sync(() => void steps.push("await tokens")),
    monotonicNow: runtime.now,
    runFork: runtime.runFork,
  })
  /** Reports exhaustion at each of the seconds, and returns those at which the network was reset. */
  const exhaustAt = async (...seconds: ReadonlyArray<number>) => {
    const resets: Array<number> = []
    for (const second of seconds) {
      await runtime.advance(second * 1000 - runtime.now())
      // Emptied after the clock has moved, so that steps left over from an earlier reset don't
      // count for this second.
      steps.length = 0
      recovery.watchdog.report(EXHAUSTION_FAILURE_CLASS, "host")
      if (steps.includes("close pages")) resets.push(second)
    }
    return resets
  }
  return { ...runtime, ...recovery, steps, exhaustAt }
}

// The required gap doubles: after the reset at 92 it is 120 s, so 211 is too early and 212 is not.
// It stays at 960 s, as 1891, 1892 and 2852 show. The wake-up at 2852 counts as a reset and brings
// the gap back to 30 s, so 2881 is refused and 2882 accepted.
test("the time between resets for exhaustion grows to sixteen minutes, until the computer wakes up", async () => {
  const { exhaustAt, resetNetwork } = setUp()
  expect(await exhaustAt(0, 10, 31, 60, 92, 211)).toEqual([0, 31, 92])
  expect(await exhaustAt(212, 452, 932, 1891, 1892, 2852)).toEqual([212, 452, 932, 1892, 2852])
  resetNetwork(() => {})
  expect(await exhaustAt(2881, 2882)).toEqual([2882])
})

test("a failed fetch keeps its error, and only exhaustion aborts pending requests and resets the pages' network", async () => {
  const { advance, steps, tracker, watchdog } = setUp()
  const waiting = new AbortController()
  tracker.track(waiting)
  // The order matters: the timeout comes first, while `waiting` is still unaborted, because an
  // abort can't be undone.
  for (const [text, expected] of [
    ["net::ERR_TIMED_OUT", []],
    [EXHAUSTION_FAILURE_CLASS, ["await tokens", "close pages", "clear pages"]],
  ] as const) {
    const error = new Error(text)
    await expect(withExhaustionReport(() => Promise.reject(error), watchdog.report)("https://id/", {})).rejects.toBe(
      error,
    )
    // Lets the asynchronous steps after the first one finish.
    await advance(0)
    expect([steps, waiting.signal.aborted]).toEqual([expected, expected.length > 0])
  }
})

// Sorted, because the two sessions are reset at the same time and their steps may interleave.
test.each([
  ["resetNetwork", ["await tokens", "clear api", "clear pages", "close api", "close pages"]],
  ["resetClientNetwork", ["clear api", "close api"]],
] as const)("%s reports when all its steps are through, also one that failed", async (operation, expected) => {
  const recovery = setUp()
  // The list is read inside the callback, so a callback that came too early would show up as a
  // missing step.
  const done = await new Promise((resolve) => recovery[operation](() => resolve(recovery.steps.toSorted())))
  expect(done).toEqual(expected)
  expect(recovery.logged("network reset step failed")).toMatchObject([
    { annotations: { session: "main-api-client", step: "closeAllConnections", error: "Error: stuck" } },
  ])
})
