// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest"
import { reachBackendOver } from "#web/api/streams/few-connections.fixture.ts"
import type { SseCallbacks } from "#web/api/streams/subscribe-sse.ts"
import { followSessionEvents } from "./web-session-events.ts"

/**
 * Follows the events over a recorded transport: each subscription is kept with its callbacks,
 * which a test calls as the server would.
 */
const setUp = () => {
  vi.useFakeTimers()
  const connections: Array<SseCallbacks & { isClosed: boolean }> = []
  const refreshUser = vi.fn<() => void>()
  const stop = followSessionEvents({
    refreshUser,
    // Fixes the random share of the delay, so that the waits can be compared as exact numbers.
    random: () => 1,
    subscribe: (_path, callbacks) => {
      const connection = { ...callbacks, isClosed: false }
      connections.push(connection)
      return { close: () => (connection.isClosed = true) }
    },
  })
  // Deleting the own property uncovers the document's inherited `hidden` again for the next test.
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
    Reflect.deleteProperty(document, "hidden")
  })
  // `current` is a function because a reconnect adds a new connection, and callbacks of the old
  // one would no longer count.
  return { connections, refreshUser, stop, current: () => connections.at(-1)! }
}

const setHidden = (value: boolean) => {
  Object.defineProperty(document, "hidden", { value, configurable: true })
  document.dispatchEvent(new Event("visibilitychange"))
}

test("the reconnect delay doubles up to 30 s, and is reset once a connection has lasted 10 s", () => {
  const { current } = setUp()
  // The fake clock jumps to the next timer, the reconnect, so the difference is the wait. The next
  // call then finds a new connection.
  const waitAfterOpenFor = (seconds: number) => {
    current().onOpen?.()
    vi.advanceTimersByTime(seconds * 1000)
    const failedAt = Date.now()
    current().onError?.("gone")
    vi.advanceTimersToNextTimer()
    return (Date.now() - failedAt) / 1000
  }
  // Being open for 5 s does not reset the delay, so the third wait is still 4 s. After 16 s,
  // doubling would give 32, which is cut to 30.
  expect([0, 0, 5, 0, 0, 0, 0, 10].map(waitAfterOpenFor)).toEqual([1, 2, 4, 8, 16, 30, 30, 1])
})

test("a hidden tab has no connection; once visible it connects at once and reloads the user", () => {
  const { connections, current, refreshUser, stop } = setUp()
  setHidden(true)
  expect(current().isClosed).toBe(true)
  setHidden(false)
  // A repeated event finds a running stream and must neither connect nor read again.
  setHidden(false)
  expect([connections.length, refreshUser.mock.calls.length]).toEqual([2, 1])
  current().onDone?.()
  // Stopping after the stream has ended must also cancel a pending reconnect.
  stop()
  expect(vi.getTimerCount()).toBe(0)
})

test("a tab that becomes visible while offline reloads the user only once the stream has opened", () => {
  const { current, refreshUser } = setUp()
  const onLine = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false)
  onTestFinished(() => onLine.mockRestore())
  setHidden(true)
  setHidden(false)
  expect(refreshUser).not.toHaveBeenCalled()
  // This comes before the opening, because `catchUp` checks `navigator.onLine` again and would
  // otherwise keep the read owed.
  onLine.mockReturnValue(true)
  current().onOpen?.()
  expect(refreshUser).toHaveBeenCalledTimes(1)
})

test("over HTTP/1.1, a tab has a connection only while it owes a read of the user", async () => {
  // This comes before `setUp`, which starts following at once.
  await reachBackendOver("http/1.1")
  const { connections, current, refreshUser } = setUp()
  const onLine = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false)
  onTestFinished(() => onLine.mockRestore())
  vi.advanceTimersByTime(60_000)
  expect(connections).toEqual([])
  setHidden(true)
  setHidden(false)
  expect(connections).toHaveLength(1)
  onLine.mockReturnValue(true)
  current().onOpen?.()
  // With the read done, nothing is owed: the stream gives way and stays closed.
  vi.advanceTimersByTime(60_000)
  expect([current().isClosed, connections.length, refreshUser.mock.calls.length]).toEqual([true, 1, 1])
})

test("only a change of the organization reloads the user", () => {
  const { current, refreshUser } = setUp()
  const event = { userId: "mara", emittedAt: "2026-01-01T00:00:00.000Z" }
  current().onEvent("no JSON")
  current().onEvent(JSON.stringify({ ...event, _tag: "signed_out" }))
  current().onEvent(JSON.stringify({ ...event, _tag: "organization_changed", organizationId: "new" }))
  expect(refreshUser).toHaveBeenCalledTimes(1)
})
