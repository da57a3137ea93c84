import { expect, test } from "vitest"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { calendarEventIdFromThreadKey, isOnboardingThreadKey } from "./thread-key.ts"
import { ThreadReadStateJson } from "./thread-nav.ts"
import { AnchorParams, CreateThreadRequest, UpdateThreadRequest } from "./thread-requests.ts"

const ids = (length: number) => ({ calendarEventId: Array.from({ length }, () => "e") })

test.each([
  ["a title", UpdateThreadRequest, { title: "x".repeat(500) }, { title: "x".repeat(501) }],
  ["a first message", CreateThreadRequest, { content: "x".repeat(50_000) }, { content: "x".repeat(50_001) }],
  ["a lookup", AnchorParams, ids(100), ids(101)],
])("%s has its limit", (_, schema, longest, tooLong) => {
  expect([accepts(schema, longest), accepts(schema, tooLong)]).toEqual([true, false])
})

test("a validation error says what is wrong", () => {
  expect(readAs(UpdateThreadRequest, { title: "   " })).toContain("must not be blank")
  expect(readAs(AnchorParams, { calendarEventId: ["a\0"] })).toContain("must not contain a NUL character")
})

test.each(["not a cursor", btoa('{"unread":true}')])("%s is no cursor", (text) => {
  expect(accepts(ThreadReadStateJson, text)).toBe(false)
})

test.each([
  ["calendar:event-1", "event-1", false],
  ["calendar:", null, false],
  ["getting_started:onboarding", null, true],
  [null, null, false],
])("the thread key %s", (key, eventId, isOnboarding) => {
  expect([calendarEventIdFromThreadKey(key), isOnboardingThreadKey(key)]).toEqual([eventId, isOnboarding])
})
