// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest"
import { stopClock } from "#testing/time.ts"
import { type ConnectionCallbacks, followStream } from "./follow-stream.ts"
import { CHANGES_RETRY } from "./retry-policy.ts"

/** Follows a stream whose every connection is refused. */
const followThroughOutage = (drawn: number) => {
  const advance = stopClock()
  const start = Date.now()
  const attempts: Array<number> = []
  const connect = ({ onError }: ConnectionCallbacks<never>) => {
    attempts.push((Date.now() - start) / 1000)
    onError("refused")
    return { close: () => {} }
  }
  const stop = followStream({ connect, retry: CHANGES_RETRY, random: () => drawn }, {})
  onTestFinished(stop)
  /** The seconds between the attempts of the next `ms`. */
  const delaysIn = async (ms: number) => {
    const count = attempts.length
    await advance(ms)
    return attempts.slice(count).map((at, index) => at - attempts[count + index - 1]!)
  }
  return { delaysIn, stop }
}

test.each([
  ["shortest", 0, 3, 18],
  ["longest", 1, 5, 30],
])("in an outage, the %s delay (%i) is %i s in the first minute, and grows to %i s", async (_, drawn, first, last) => {
  const { delaysIn } = followThroughOutage(drawn)
  expect(new Set(await delaysIn(60_000))).toEqual(new Set([first]))
  await delaysIn(120_000)
  expect(new Set(await delaysIn(600_000))).toEqual(new Set([last]))
})

test.each<[string, () => void]>([
  ["the network is back", () => window.dispatchEvent(new Event("online"))],
  ["the window has the focus", () => window.dispatchEvent(new Event("focus"))],
  ["the page is visible", () => document.dispatchEvent(new Event("visibilitychange"))],
])("once %s, the delays begin anew", async (_, comeBack) => {
  const { delaysIn, stop } = followThroughOutage(1)
  await delaysIn(600_000)
  comeBack()
  expect((await delaysIn(5000)).length).toBe(1)
  expect(await delaysIn(10_000)).toEqual([5, 5])
  stop()
  comeBack()
  expect(vi.getTimerCount()).toBe(0)
})
