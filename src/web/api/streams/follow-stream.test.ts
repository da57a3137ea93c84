// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest"
import { stopClock } from "#testing/time.ts"
import { reachBackendOver } from "./few-connections.fixture.ts"
import { type ConnectionCallbacks, followStream } from "./follow-stream.ts"
import { CHANGES_RETRY, type RetryPolicy } from "./retry-policy.ts"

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

test("over HTTP/1.1, a stream of changes is replaced by polls, and others open while the page is visible", async () => {
  const advance = stopClock()
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(false)
  const show = async (isShown: boolean) => {
    hidden.mockReturnValue(!isShown)
    document.dispatchEvent(new Event("visibilitychange"))
    await advance(0)
  }
  const open = new Set<string>()
  const onOpen = vi.fn<() => void>()
  const follow = (name: string, retry: RetryPolicy | null) => {
    const connect = (callbacks: ConnectionCallbacks<never>) => {
      open.add(name)
      callbacks.onOpen()
      return { close: () => open.delete(name) }
    }
    onTestFinished(followStream({ connect, retry }, name === "changes" ? { onOpen } : {}))
  }
  follow("changes", CHANGES_RETRY)
  follow("call", { firstMs: 1000, maxMs: 1000 })
  follow("reply", null)

  await reachBackendOver("http/1.1")
  await advance(25_000)
  expect([[...open], onOpen.mock.calls]).toEqual([
    ["call", "reply"],
    [[false], [true], [true], [true]],
  ])
  await show(false)
  await advance(60_000)
  expect([[...open], onOpen.mock.calls.length]).toEqual([["reply"], 4])
  await show(true)
  expect([[...open], onOpen.mock.calls.length]).toEqual([["reply", "call"], 5])
  await reachBackendOver("h2")
  await advance(0)
  expect([...open]).toEqual(["reply", "call", "changes"])
})
