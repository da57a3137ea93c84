/*
 * Runs the relay against a fake backend and a test clock. The tests cover how fields are
 * shortened, when events are held back, how many posts run at once, and how failures are counted.
 */
import { expect, test } from "vitest"
import type { DesktopParticipantEvent } from "#contract/capture/transcript.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeFakeBackend, refused } from "../pipeline/backend.fixture.ts"
import { makeParticipantEventRelay } from "./participant-event-relay.ts"

/**
 * Months count from zero in `Date.UTC`, so this is 10 March, as the expected ISO string shows.
 */
const JOIN: DesktopParticipantEvent = {
  kind: "join",
  sourceParticipantId: "2",
  label: null,
  email: null,
  isHost: false,
  platform: null,
  observedAt: Date.UTC(2026, 2, 10),
}

const setUp = (isOwnerHere = () => true) => {
  const runtime = makeTestRuntime()
  const backend = makeFakeBackend()
  const relay = makeParticipantEventRelay({ apiClient: backend.api, isOwnerHere, runFork: runtime.runFork })
  return { ...runtime, backend, relay }
}

// The emoji takes two UTF-16 units, so keeping it after 255 letters would need 257. It is dropped
// whole rather than cut in half. An email one character too long becomes null instead of being
// shortened.
test.each([
  [{ label: `${"a".repeat(255)}😀 and more` }, { label: "a".repeat(255) }],
  [{ sourceParticipantId: "i".repeat(300) }, { sourceParticipantId: "i".repeat(256) }],
  [{ email: "e".repeat(320) }, { email: "e".repeat(320) }],
  [{ email: "e".repeat(321) }, { email: null }],
  [{ platform: "p".repeat(65) }, { platform: "p".repeat(64), observedAt: "2026-03-10T00:00:00.000Z" }],
])("fits the fields to the backend's limits (%#)", (fields, posted) => {
  const { backend, relay } = setUp()
  relay.deliverTo("one")
  relay.send({ ...JOIN, ...fields })
  expect(backend.sent("postParticipantEvent")).toMatchObject([["one", posted]])
})

test("events wait for their session and for their user", () => {
  let isOwnerHere = true
  const { backend, relay } = setUp(() => isOwnerHere)
  relay.send(JOIN)
  isOwnerHere = false
  relay.deliverTo("one")
  // The session is known by now, but the owner is away, so this event queues behind the join.
  // Waking the relay then posts both in their original order.
  relay.send({ ...JOIN, kind: "leave" })
  expect(backend.sent("postParticipantEvent")).toEqual([])
  isOwnerHere = true
  relay.wake()
  expect(backend.sent("postParticipantEvent").map(([, { kind }]) => kind)).toEqual(["join", "leave"])
})

test("posts four at a time, and lets the health report wait for them for a limited time", async () => {
  const { advance, backend, relay, runFork } = setUp()
  backend.slow("postParticipantEvent", 1000)
  relay.deliverTo("one")
  for (let count = 0; count < 10; count++) relay.send(JOIN)
  const waits = [runFork(relay.settled(1500)), runFork(relay.settled(5000))]
  const progress = async (ms: number) => {
    await advance(ms)
    return [backend.sent("postParticipantEvent").length, ...waits.map((wait) => wait.pollUnsafe() !== undefined)]
  }
  // Each post takes 1000 ms. At 999 ms the first four are still in flight. At 1500 ms the second
  // four are, and the shorter wait has run out. The last two start at 2000 ms and end at 3000 ms,
  // which lets the longer wait finish before its limit.
  expect(await progress(999)).toEqual([4, false, false])
  expect(await progress(501)).toEqual([8, true, false])
  expect(await progress(1500)).toEqual([10, true, true])
})

test("counts every failure, and reports the first", () => {
  const { backend, relay } = setUp()
  backend.fail("postParticipantEvent", refused(500))
  relay.deliverTo("one")
  for (let count = 0; count < 3; count++) relay.send(JOIN)
  // Only one diagnostic is expected for three failures.
  expect(backend.sent("reportClientDiagnostic")).toMatchObject([[{ context: { sessionId: "one", httpStatus: 500 } }]])
  // `sent` counts the posts that were started, so failed ones are in both figures.
  expect(relay.stats()).toEqual({ sent: 3, failed: 3 })
})
