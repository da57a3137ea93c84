import { describe, expect, test } from "vitest"
import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeFakeBackend, refused, SESSION_NOT_FOUND } from "../pipeline/backend.fixture.ts"
import { makeBackendTranscriptRelay, type TranscriptRelayDeps } from "./backend-transcript-relay.ts"
import { toPostBody } from "./transcript-post-body.ts"

const chunk = (utteranceId: string, text: string, isFinal: boolean): TranscriptChunk => ({
  utteranceId,
  text,
  isFinal,
  speaker: "Ada",
  timestamp: 0,
  spokenStartRelative: null,
})
const final = (text: string, utteranceId = text) => chunk(utteranceId, text, true)
const interim = (text: string, utteranceId = text) => chunk(utteranceId, text, false)

const setUp = (settings: Partial<TranscriptRelayDeps> = {}) => {
  const runtime = makeTestRuntime()
  const backend = makeFakeBackend()
  const warnings: Array<string> = []
  const notActive: Array<string> = []
  for (const id of ["one", "two"]) backend.sessions.set(id, { userId: "mara", status: "active", transcript: [] })
  const relay = makeBackendTranscriptRelay({
    ...runtime,
    apiClient: backend.api,
    log: (message) => void warnings.push(message),
    ...settings,
  })
  relay.onSessionNotActive((id) => notActive.push(id))
  relay.setActiveSession("one")
  return {
    ...runtime,
    backend,
    relay,
    warnings,
    notActive,
    send: (...chunks: Array<TranscriptChunk>) => chunks.forEach(relay.send),
    arrived: (id = "one") => backend.sessions.get(id)!.transcript.map(({ text }) => text),
    posts: () => backend.sent("postTranscript").length,
    diagnostics: () =>
      backend.sent("reportClientDiagnostic").map(([{ code, context }]) => Object.assign({ code }, context)),
    losses: () =>
      runtime.logged("buffer.exhausted").map(({ annotations, level }) => Object.assign({ level }, annotations)),
  }
}

test("the request body omits unknown fields, and includes the delay of the text", () => {
  expect(toPostBody({ ...final("Hi"), speaker: null }, 5)).toStrictEqual({
    text: "Hi",
    participantName: null,
    participantId: "unknown",
    isFinal: true,
    utteranceId: "Hi",
  })
  const timed = {
    spokenStartRelative: 0,
    spokenEndAt: 999.5,
    spokenEndBasis: "relative",
    sourceParticipantId: "2",
  } as const
  expect(toPostBody({ ...final("Hi"), ...timed }, 1300)).toMatchObject({
    spokenStartRelative: 0,
    transcriptionLagMs: 301,
    transcriptionLagBasis: "relative",
    sourceParticipantId: "2",
  })
})

test("retries with doubling delays during an outage, then sends only the newest text of each utterance, in order", async () => {
  const { advance, arrived, backend, losses, posts, relay, send } = setUp()
  backend.fail("postTranscript", refused(503))
  send(interim("A1", "A"), interim("B1", "B"), interim("A2", "A"), final("A3", "A"), interim("A4", "A"))
  for (const waitMs of [500, 1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]) {
    const before = posts()
    await advance(waitMs - 1)
    expect(posts()).toBe(before)
    await advance(1)
  }
  backend.heal()
  await advance(30_000)
  expect([arrived(), losses()]).toEqual([["B1", "A3", "A4"], []])
  expect(relay.takeDeliveryStats("one")).toEqual({
    finalsDelivered: 1,
    partialsDelivered: 2,
    postFailures: 9,
    finalsLost: 0,
    partialsLost: 0,
  })
})

test("a full queue drops interim texts before finals, and reports both once it has drained", async () => {
  const { advance, arrived, backend, diagnostics, losses, send } = setUp({ maxBufferSize: 2 })
  backend.fail("postTranscript", refused(null), 1)
  send(final("1"), interim("2"), final("3"), final("4"))
  await advance(500)
  expect(arrived()).toEqual(["3", "4"])
  expect(losses()).toMatchObject([{ level: "Error", finalOverflowDropped: 1, interimOverflowDropped: 1 }])
  expect(diagnostics()).toEqual([
    {
      code: "transcript_finals_lost",
      sessionId: "one",
      interimDropped: 1,
      finalDropped: 1,
      finalOverflowDropped: 1,
      finalAgedDropped: 0,
      finalSessionEndDropped: 0,
    },
  ])
})

test("what has waited for 25 minutes is dropped; lost interim texts are logged but not reported", async () => {
  const { advance, arrived, backend, diagnostics, losses, send } = setUp()
  backend.fail("postTranscript", refused(503))
  send(interim("old"))
  await advance(10 * 60_000)
  send(final("young"))
  await advance(20 * 60_000)
  backend.heal()
  await advance(30_000)
  expect([arrived(), diagnostics()]).toEqual([["young"], []])
  expect(losses()).toMatchObject([{ level: "Warn", interimAgedDropped: 1, finalDropped: 0 }])
})

test.each([
  { doesFail: false, lost: 1 },
  { doesFail: true, lost: 2 },
])("a post under way at a switch of sessions is lost only if it fails: $doesFail", async ({ doesFail, lost }) => {
  const { advance, arrived, backend, losses, relay, send } = setUp()
  backend.slow("postTranscript", 1000)
  if (doesFail) backend.fail("postTranscript", refused(503), 1)
  send(final("under way"), final("queued"))
  relay.setActiveSession("two")
  send(final("next call"))
  expect(losses()).toEqual([])
  await advance(1000)
  expect(losses()).toMatchObject([{ sessionId: "one", finalSessionEndDropped: lost }])
  expect(relay.takeDeliveryStats("one")).toMatchObject({ finalsDelivered: 2 - lost, finalsLost: lost })
  expect(arrived("two")).toEqual(["next call"])
})

test("without a session a chunk is dropped with a warning", () => {
  const { posts, relay, send, warnings } = setUp()
  relay.setActiveSession(null)
  send(final("1"))
  expect([posts(), warnings]).toEqual([0, ["transcript relay dropped a chunk with no active session"]])
})

test.each([
  { failures: 4, arrives: ["1", "2"], gaveUp: [] },
  { failures: 5, arrives: [], gaveUp: [{ annotations: { attempts: 5, chunksLeft: 2 } }] },
])("a flush makes five passes within 7.5 s, against $failures failures", async ({ arrives, failures, gaveUp }) => {
  const { advance, arrived, backend, logged, relay, runFork, send } = setUp()
  backend.fail("postTranscript", refused(503), 1 + failures)
  send(final("1"), final("2"))
  const flushing = runFork(relay.flush)
  await advance(7500)
  expect(flushing.pollUnsafe()).toBeDefined()
  expect(arrived()).toEqual(arrives)
  expect(logged("flush_gave_up")).toMatchObject(gaveUp)
  expect(relay.takeDeliveryStats("one").finalsLost).toBe(2 - arrives.length)
})

describe("a 404", () => {
  const ambiguous = () => {
    const rig = setUp()
    rig.backend.fail("postTranscript", refused(404))
    rig.backend.fail("getDesktopSession", refused(503))
    return rig
  }

  test("with the backend's tag ends the session at once, and its losses are reported together", async () => {
    const { advance, backend, diagnostics, losses, notActive, relay, send } = setUp()
    backend.fail("postTranscript", SESSION_NOT_FOUND)
    send(final("1"), final("2"))
    await advance(60_000)
    expect([notActive, losses()]).toEqual([["one"], []])
    expect(diagnostics()).toEqual([{ code: "session_liveness_end_receipt", sessionId: "one", attemptCount: 0 }])
    relay.setActiveSession(null)
    expect(losses()).toMatchObject([{ finalSessionEndDropped: 2 }])
  })

  test("without it is tolerated for 45 s, with status reads at least 5 s apart", async () => {
    const { advance, backend, diagnostics, notActive, send } = ambiguous()
    send(final("1"))
    await advance(61_000)
    expect([notActive, backend.sent("getDesktopSession").length]).toEqual([[], 5])
    await advance(500)
    expect(notActive).toEqual(["one"])
    expect(diagnostics()).toEqual([
      { code: "session_liveness_end_grace", sessionId: "one", attemptCount: 5, elapsedMs: 61_500 },
    ])
  })

  test("is tolerated for as long as the session's status is active", async () => {
    const { advance, backend, notActive, send } = setUp()
    backend.fail("postTranscript", refused(404))
    send(final("1"))
    await advance(600_000)
    expect(notActive).toEqual([])
  })

  test("gets a new grace period after a successful post", async () => {
    const { advance, backend, notActive, send } = ambiguous()
    backend.fail("postTranscript", refused(404), 1)
    send(final("1"))
    await advance(50_000)
    backend.fail("postTranscript", refused(404))
    send(final("2"))
    await advance(44_000)
    expect(notActive).toEqual([])
  })

  test("is checked when the grace period ends between two posts", async () => {
    const { advance, backend, diagnostics, notActive, send } = ambiguous()
    send(final("1"))
    await advance(44_000)
    backend.fail("getDesktopSession", SESSION_NOT_FOUND)
    await advance(1000)
    expect(notActive).toEqual(["one"])
    expect(diagnostics()).toMatchObject([{ code: "session_liveness_end_verified", elapsedMs: 45_000 }])
  })

  test("of an earlier session, whose status read is late, doesn't affect the next", async () => {
    const { advance, backend, diagnostics, notActive, relay, send } = setUp()
    backend.sessions.get("one")!.status = "ended"
    backend.fail("postTranscript", refused(404), 1)
    backend.slow("getDesktopSession", 100)
    send(interim("1"))
    relay.setActiveSession("two")
    await advance(60_000)
    expect([notActive, diagnostics()]).toEqual([[], []])
  })
})
