/*
 * Checks how the assistance schemas treat input at their limits: unknown reasons and categories,
 * overlong or blank fields, and meeting links. It also fixes the exact texts that the companion
 * builds. Most cases are tables of an input and the expected outcome, merged over a valid base
 * value so that a single field decides the result.
 */
import { Schema } from "effect"
import { expect, test } from "vitest"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { formatMessagedAbout, summaryFileName } from "./companion.ts"
import { AskAgentRequest, CatchUpResponse } from "./on-call-action.ts"
import { DetectionEvent } from "./whisper-events.ts"
import { StartWhisperSessionRequest } from "./whisper.ts"

const result = { summary: "So far", usage: { model: "m", promptTokens: 1, completionTokens: 1, totalTokens: 2 } }

test.each([
  [{ reason: "no_transcript" }, { reason: "no_transcript" }],
  [{ reason: "new" }, {}],
  [{ reason: null }, {}],
  [{ reason: { deep: [1] } }, {}],
  [{}, {}],
])("an answer with %j reads with %j", (sent, read) => {
  // The strict comparison tells an absent key from one set to undefined, so an unknown reason has
  // to leave no `reason` key behind.
  expect(readAs(CatchUpResponse, { ...result, ...sent })).toStrictEqual({ ...result, ...read })
})

test("a missing reason is sent as null", () => {
  // Encoding isn't the mirror of decoding: an absent key is written as null, and null is read back
  // as an absent key.
  expect(Schema.encodeSync(Schema.toCodecJson(CatchUpResponse))(result)).toEqual({ ...result, reason: null })
})

test.each([
  [{}, true],
  [{ question: "x".repeat(2000) }, true],
  [{ question: "x".repeat(2001) }, false],
  [{ botSessionId: " " }, false],
])("a question about a line (%#)", (fields, valid) => {
  // Empty texts are valid in an anchor, whose fields have an upper limit but no lower one.
  const anchor = { speakerId: "", speakerName: "", ts: "", text: "" }
  expect(accepts(AskAgentRequest, { botSessionId: "s", anchor, ...fields })).toBe(valid)
})

// The empty link passes. Any other link needs https, a known host and a path after the host. The
// host must match as a whole: "us02web.zoom.us" passes with one label before the domain,
// "a.b.zoom.us" fails with two, and "evilzoom.us" fails because no dot precedes "zoom.us".
test.each([
  ["", true],
  ["https://us02web.zoom.us/j/1", true],
  ["https://teams.live.com/meet/1", true],
  ["https://app.slack.com/huddle/1", true],
  ["http://meet.google.com/abc", false],
  ["https://meet.google.com", false],
  ["https://zoom.us.evil.example/j/1", false],
  ["https://evilzoom.us/j/1", false],
  ["https://a.b.zoom.us/j/1", false],
])("suggestions can start for the link %j: %s", (meetingLink, valid) => {
  expect(accepts(StartWhisperSessionRequest, { meetingLink, threadId: "t", botSessionId: "s" })).toBe(valid)
})

test("a detection of an unknown category is a question", () => {
  // "objection" is kept, while "pricing" isn't known and reads as "question".
  const categories = ["objection", "pricing"].map((category) => readAs(DetectionEvent.fields.category, category))
  expect(categories).toEqual(["objection", "question"])
})

test("the companion's texts", () => {
  expect([" Q1/Q2\\plan ", "  "].map(summaryFileName)).toEqual(["Q1-Q2-plan.md", "meeting-summary.md"])
  expect(formatMessagedAbout("Ada", "How much?")).toBe('Ada: "How much?"\n\nMessaged Orvo about this')
})
