import { AtomRegistry } from "effect/reactivity"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { botSession } from "../meetings.fixture.ts"
import { leaveFailuresAtom, makeLeaveCall, pendingLeaveSessionIdsAtom } from "./leave-call.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const PENDING = botSession("s", { providerRemoval: "pending" })
const GONE = botSession("s", { status: "ended", providerRemoval: "confirmed" })

// Null is a read that fails; the last answer is repeated.
test.each([
  ["is confirmed after a failed read", [PENDING, null, GONE], 1, { reads: 3, failures: 0, isPending: false }],
  [
    "fails at the vendor",
    [botSession("s", { providerRemoval: "failed" })],
    1,
    { reads: 1, failures: 1, isPending: false },
  ],
  ["is asked for twice and stays pending", [PENDING], 2, { reads: 36, failures: 1, isPending: false }],
  ["is refused", [], 1, { reads: 0, failures: 1, isPending: false }],
  ["leaves the session live", [botSession("s")], 1, { reads: 1, failures: 0, isPending: true }],
])("a leave that %s", async (_, answers, times, expected) => {
  const registry = AtomRegistry.make()
  let reads = 0
  const leaveCall = makeLeaveCall(registry, {
    leaveCall: async () => (answers.length > 0 ? { ok: true } : Promise.reject(new Error("refused"))),
    getSession: async () => answers[Math.min(reads++, answers.length - 1)] ?? Promise.reject(new Error("offline")),
  })
  for (let asked = 0; asked < times; asked++) void leaveCall("s")
  await vi.advanceTimersByTimeAsync(60_000)
  const isPending = registry.get(pendingLeaveSessionIdsAtom).has("s")
  expect({ reads, isPending, failures: registry.get(leaveFailuresAtom).length }).toEqual(expected)
})
