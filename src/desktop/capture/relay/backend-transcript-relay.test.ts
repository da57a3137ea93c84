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
  const notActive: Array<string> = []
  backend.sessions.set("one", { userId: "mara", status: "active", transcript: [] })
  const relay = makeBackendTranscriptRelay({
    ...runtime,
    monotonicNowMs: runtime.now,
    apiClient: backend.api,
    log: () => {},
    onSessionNotActive: (id) => void notActive.push(id),
    ...settings,
  })
  relay.deliverTo("one")
  return {
    ...runtime,
    backend,
    relay,
    notActive,
    send: (...chunks: Array<TranscriptChunk>) => chunks.forEach(relay.send),
    arrived: () => backend.sessions.get("one")!.transcript.map(({ text }) => text),
    posts: () => backend.sent("postTranscript").length,
    diagnostics: () =>
      backend.sent("reportClientDiagnostic").map(([{ code, context }]) => Object.assign({ code }, context)),
    losses: () =>
      runtime.logged("buffer.exhausted").map(({ annotations, level }) => Object.assign({ level }, annotations)),
  }
}

test("the request body omits unknown fields, includes the delay of the text, and keeps the backend's limits", () => {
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
  const endless = "x".repeat(20_000)
  const { participantId, participantName, sourceParticipantId, text, utteranceId } = toPostBody(
    { ...final(endless), speaker: endless, sourceParticipantId: endless },
    5,
  )
  expect([text, participantName, participantId, sourceParticipantId, utteranceId].map((sent) => sent?.length)).toEqual([
    16_384, 256, 256, 256, 256,
  ])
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
  expect([arrived(), losses(), relay.isFailing()]).toEqual([["B1", "A3", "A4"], [], false])
  expect(relay.stats()).toEqual({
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
  expect(losses()).toMatchObject([{ level: "Error", finalOverflowDropped: 1, interimDropped: 1 }])
  expect(diagnostics()).toEqual([
    {
      code: "transcript_finals_lost",
      sessionId: "one",
      interimDropped: 1,
      finalDropped: 1,
      finalOverflowDropped: 1,
      finalSessionEndDropped: 0,
    },
  ])
})

test("an outage of hours makes no line too old to be sent", async () => {
  const { advance, arrived, backend, send } = setUp()
  backend.fail("postTranscript", refused(503))
  send(final("old"))
  await advance(3 * 3_600_000)
  backend.heal()
  await advance(30_000)
  expect(arrived()).toEqual(["old"])
})

test.each([400, 413, 422])("a line refused with %i is counted as lost and doesn't hold up the next", async (status) => {
  const { arrived, backend, losses, relay, send } = setUp()
  backend.fail("postTranscript", refused(status), 1)
  send(final("1"), final("2"))
  expect([arrived(), losses()]).toMatchObject([["2"], [{ finalRefusedDropped: 1 }]])
  expect(relay.stats()).toMatchObject({ finalsDelivered: 1, finalsLost: 1 })
})

test("lines wait while their user is away", async () => {
  let isOwnerHere = false
  const { advance, arrived, posts, relay, send } = setUp({ isOwnerHere: () => isOwnerHere })
  send(final("1"), final("2"))
  await advance(3_600_000)
  expect(posts()).toBe(0)
  isOwnerHere = true
  relay.wake()
  expect(arrived()).toEqual(["1", "2"])
})

test("the end of the delivery counts what is unsent as lost, also a line whose post is unanswered", async () => {
  const { backend, losses, relay, send } = setUp()
  send(final("sent"))
  backend.slow("postTranscript", 3_600_000)
  send(final("under way"), final("queued"), interim("interim"))
  relay.close()
  expect(losses()).toMatchObject([{ finalSessionEndDropped: 2, interimDropped: 1 }])
  expect(relay.stats()).toMatchObject({ finalsDelivered: 1, finalsLost: 2, partialsLost: 1 })
})

describe("a 404", () => {
  const ambiguous = () => {
    const rig = setUp()
    rig.backend.fail("postTranscript", refused(404))
    rig.backend.fail("getDesktopSession", refused(503))
    return rig
  }

  test("with the backend's tag ends the session at once, and its losses are reported together", async () => {
    const { advance, backend, diagnostics, losses, notActive, posts, relay, send } = setUp()
    backend.fail("postTranscript", SESSION_NOT_FOUND)
    send(final("1"), final("2"))
    await advance(60_000)
    expect([notActive, losses(), posts()]).toEqual([["one"], [], 1])
    expect(diagnostics()).toEqual([{ code: "session_liveness_end_receipt", sessionId: "one", attemptCount: 0 }])
    relay.close()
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

  test("whose status read is late doesn't matter any more after the delivery has ended", async () => {
    const { advance, backend, diagnostics, notActive, relay, send } = setUp()
    backend.sessions.get("one")!.status = "ended"
    backend.fail("postTranscript", refused(404), 1)
    backend.slow("getDesktopSession", 100)
    send(interim("1"))
    relay.close()
    await advance(60_000)
    expect([notActive, diagnostics()]).toEqual([[], []])
  })
})
