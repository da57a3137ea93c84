import { expect, test } from "vitest"
import type { DesktopParticipantEvent } from "#contract/capture/transcript.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeFakeBackend, refused } from "../pipeline/backend.fixture.ts"
import { makeParticipantEventRelay } from "./participant-event-relay.ts"

const JOIN: DesktopParticipantEvent = {
  kind: "join",
  sourceParticipantId: "2",
  label: null,
  email: null,
  isHost: false,
  platform: null,
  observedAt: Date.UTC(2026, 2, 10),
}

const setUp = () => {
  const runtime = makeTestRuntime()
  const backend = makeFakeBackend()
  return { ...runtime, backend, relay: makeParticipantEventRelay({ apiClient: backend.api, runFork: runtime.runFork }) }
}

test.each([
  [{ label: `${"a".repeat(255)}😀 and more` }, { label: "a".repeat(255) }],
  [{ email: "e".repeat(320) }, { email: "e".repeat(320) }],
  [{ email: "e".repeat(321) }, { email: null }],
  [{ platform: "p".repeat(65) }, { platform: "p".repeat(64), observedAt: "2026-03-10T00:00:00.000Z" }],
])("fits the fields to the backend's limits (%#)", (fields, posted) => {
  const { backend, relay } = setUp()
  relay.send("one", { ...JOIN, ...fields })
  expect(backend.sent("postParticipantEvent")).toMatchObject([["one", posted]])
})

test("posts four at a time, and lets the health report wait for them for a limited time", async () => {
  const { advance, backend, relay, runFork } = setUp()
  backend.slow("postParticipantEvent", 1000)
  for (let count = 0; count < 10; count++) relay.send("one", JOIN)
  const waits = [runFork(relay.awaitSettled("one", 1500)), runFork(relay.awaitSettled("one", 5000))]
  const progress = async (ms: number) => {
    await advance(ms)
    return [backend.sent("postParticipantEvent").length, ...waits.map((wait) => wait.pollUnsafe() !== undefined)]
  }
  expect(await progress(999)).toEqual([4, false, false])
  expect(await progress(501)).toEqual([8, true, false])
  expect(await progress(1500)).toEqual([10, true, true])
})

test("counts every failure, and reports consecutive failures in a session once", () => {
  const { backend, relay } = setUp()
  backend.fail("postParticipantEvent", refused(500))
  for (const sessionId of ["one", "one", "two"]) relay.send(sessionId, JOIN)
  backend.fail("postParticipantEvent", refused(null), 1)
  for (const sessionId of ["one", "one"]) relay.send(sessionId, JOIN)
  expect(backend.sent("reportClientDiagnostic").map(([{ context }]) => context)).toEqual([
    { sessionId: "one", httpStatus: 500 },
    { sessionId: "two", httpStatus: 500 },
    { sessionId: "one" },
  ])
  expect([relay.takeStats("one"), relay.takeStats("one")]).toEqual([
    { sent: 4, failed: 3 },
    { sent: 0, failed: 0 },
  ])
})

test("keeps the counts of twenty sessions", () => {
  const { relay } = setUp()
  for (let session = 0; session <= 20; session++) relay.send(String(session), JOIN)
  expect([relay.takeStats("0").sent, relay.takeStats("1").sent]).toEqual([0, 1])
})
