/*
 * Checks two layers: how replayed and live segments merge, and the order in which the service
 * authorises, logs, subscribes, replays and closes. The merge tests pass short arrays through
 * replayThenLive and compare the resulting text. The service tests run against a fake authorizer
 * and bus that push their calls into one array together with the log levels, so an assertion on
 * that array checks the order as well as the calls.
 */
import { Effect, Exit, Fiber, Logger } from "effect"
import { expect, test } from "vitest"
import { OrganizationId, UserId, UtteranceId } from "#contract/common/identifiers.ts"
import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import { replayThenLive, type TranscriptSegments } from "./replay-then-live.ts"
import { TranscriptBusError, type TranscriptBusProvider } from "./transcript-sources.ts"
import { makeTranscriptStreamService } from "./transcript-stream-service.ts"

/**
 * Two calls with the same text and time give segments with equal fields, which is what makes one a
 * copy of the other here. The overrides are spread last, so they also replace the timestamp.
 */
const said = (text: string, atMs = 0, more: Partial<TranscriptSegmentMessage> = {}): TranscriptSegmentMessage => ({
  organizationId: "org",
  botSessionId: "call",
  participantId: "ada",
  participantName: "Ada",
  type: "complete",
  timestamp: new Date(atMs).toISOString(),
  text,
  ...more,
})

async function* arriving(segments: ReadonlyArray<TranscriptSegmentMessage>) {
  yield* segments
}

/**
 * Returns only once the sequence ends, so it suits the finite arrays here and not the silent
 * subscription.
 */
const textsOf = async (segments: TranscriptSegments) => {
  const texts = []
  for await (const { text } of segments) texts.push(text)
  return texts.join(" ")
}

const [a, b] = [said("a"), said("b")]
const partial = said("a", 0, { type: "partial" })
const undated = said("a", 0, { timestamp: "soon" })

// Columns are the replay, the live segments and the texts expected in order. A replayed segment
// cancels one live copy: after a, live b, a, a gives "a b a". The window reaches 30,000 ms back
// from the latest complete replayed segment: with b at 30,000 the copy of a from time 0 is
// skipped, and with b at 30,001 it comes through.
test.each([
  ["nothing was said before", [], [a, a], "a a"],
  ["a replayed segment skips one live copy", [a], [b, a, a], "a b a"],
  ["a copy at the edge of the window", [said("b", 30_000), a], [a], "b a"],
  ["a copy from before the window", [said("b", 30_001), a], [a], "b a a"],
  ["a partial segment doesn't move the window", [a, said("b", 60_000, { type: "partial" })], [a], "a b"],
  ["a time that doesn't parse is always recent", [said("b", 60_000), undated], [undated], "b a"],
  ["partial segments are never skipped", [partial, a], [partial], "a a a"],
  ["another utterance with the same words", [a], [said("a", 0, { utteranceId: UtteranceId.make("2") })], "a a"],
])("replay, then live: %s", async (_case, replay, live, texts) => {
  expect(await textsOf(replayThenLive(replay, arriving(live)))).toBe(texts)
})

/** A subscription to a call in which nobody speaks. */
const silence = (steps: Array<string>): TranscriptSegments => ({
  // The read never settles, so closing must not wait for it.
  [Symbol.asyncIterator]: () => ({
    next: () => new Promise(() => {}),
    return: async () => {
      steps.push("close")
      return { done: true, value: undefined }
    },
  }),
})

test("a viewer who leaves a silent call closes the subscription at once", async () => {
  const steps: Array<string> = []
  const viewer = replayThenLive([], silence(steps))[Symbol.asyncIterator]()
  // Leaves a read pending on purpose. In a plain async generator, a return would queue behind that
  // read and the test would hang.
  void viewer.next()
  expect(await viewer.return?.()).toMatchObject({ done: true })
  expect(steps).toEqual(["close"])
})

/**
 * Only the session "call" is authorised. A test's bus methods are spread over the defaults, and a
 * replaced method no longer records its step unless it does so itself.
 */
const open = (bus: Partial<TranscriptBusProvider>, sessionId = "call") => {
  const steps: Array<string> = []
  const service = makeTranscriptStreamService({
    authorizer: { authorize: (id) => (id === "call" ? Effect.succeed({ source: "desktop" }) : Effect.fail("refused")) },
    bus: {
      subscribe: () => Effect.sync(() => steps.push("subscribe")).pipe(Effect.as(silence(steps))),
      replayComplete: () => Effect.sync(() => steps.push("replay")).pipe(Effect.as([a])),
      ...bus,
    },
  })
  // Nothing has run yet: the effect is only a description, which each test runs, flips or
  // interrupts in its own way.
  const opening = service
    .streamSession(sessionId, { id: UserId.make("mara"), organizationId: OrganizationId.make("org") })
    .pipe(Effect.provide(Logger.layer([Logger.make(({ logLevel }) => steps.push(logLevel))])))
  return { steps, opening }
}

test("the subscription is open before the replay is read", async () => {
  const { opening, steps } = open({})
  const segments = await Effect.runPromise(opening)
  expect(steps).toEqual(["Info", "subscribe", "replay"])
  expect((await segments[Symbol.asyncIterator]().next()).value).toBe(a)
})

// The empty list shows that the refusal comes before the log entry too. The refusal also reaches
// the caller unchanged, not wrapped as a stream failure.
test("an unauthorised viewer never subscribes to the bus", () => {
  const { opening, steps } = open({}, "another call")
  expect([Effect.runSyncExit(opening), steps]).toEqual([Exit.fail("refused"), []])
})

const busDown = () => Effect.fail(new TranscriptBusError({ message: "down" }))

// A failed subscription leaves nothing to close. After a failed replay, "close" precedes "Error"
// because the clean-up belongs to the replay step and the logging wraps the whole join.
test.each([
  [{ subscribe: busDown }, ["Info", "Error"]],
  [{ replayComplete: busDown }, ["Info", "subscribe", "close", "Error"]],
])("a failure of the bus is logged, and the subscription is closed (%#)", async (bus, expected) => {
  const { opening, steps } = open(bus)
  const failure = await Effect.runPromise(Effect.flip(opening))
  expect(failure).toMatchObject({ _tag: "TranscriptStreamFailed", message: "Failed to open transcript stream" })
  expect(steps).toEqual(expected)
})

// An interruption also triggers the clean-up, but it isn't a typed failure, so no "Error" entry
// follows.
test("the subscription is closed when the viewer leaves during the replay", async () => {
  const { opening, steps } = open({ replayComplete: () => Effect.never })
  await Effect.runPromise(Fiber.interrupt(Effect.runFork(opening)))
  expect(steps).toEqual(["Info", "subscribe", "close"])
})
