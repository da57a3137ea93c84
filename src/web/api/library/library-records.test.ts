/*
 * Tests the library's records at their limits: cursors, the size of an invitation, the body of a
 * public page and the reading signal. Most cases only decode a value, but the last one runs a
 * client against a scripted server to see if a request leaves at all.
 */
import { Schema } from "effect"
import { expect, test } from "vitest"
import { ReadingSignalClient } from "../client/public-api-client.ts"
import { answer, connectToScript } from "#testing/scripted-server.ts"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { ArtifactLibraryInvitationGroup } from "./artifact-library-invitation-group.ts"
import { InviteRequest } from "./entry-access.ts"
import { LibraryCursorText, LibraryListQuery, ManagedListQuery } from "./library-pages.ts"
import { ShareOpenResult } from "./public-share.ts"

test("a cursor is safe in a query, and valid only for its own list", () => {
  // The call's id has a letter outside ASCII, and characters whose bits can become `+` or `/` in
  // plain base64, which a query would have to escape.
  const ref = { type: "call_artifact", kind: "summary", callId: "ü?>>" } as const
  const cursor = Schema.encodeSync(LibraryCursorText)({ groupingMicros: "1700000000000000", ref })
  // Equal only if no character needs escaping.
  expect(encodeURIComponent(cursor)).toBe(cursor)
  expect(readAs(LibraryListQuery, { tab: "all", cursor })).toEqual({ tab: "all", cursor })
  expect(readAs(ManagedListQuery, { cursor })).toContain("Invalid cursor")
  expect(readAs(LibraryListQuery, { tab: "all", cursor: "%%" })).toContain("Invalid cursor")
})

test("an invitation is for 1 to 100 people", () => {
  // The ids are random, so a refusal can't be due to duplicates.
  const invite = (length: number) => ({ userIds: Array.from({ length }, () => crypto.randomUUID()) })
  expect([0, 1, 100, 101].map((length) => accepts(InviteRequest, invite(length)))).toEqual([false, true, true, false])
})

// Both kinds of body are tried with both kinds of type: an agenda needs the record and a summary
// needs text, so the crossed pairs match no form of the page.
test.each([
  ["agenda", { title: "Kick-off", topics: [] }, true],
  ["agenda", "text", false],
  ["summary", "text", true],
  ["summary", { title: "Kick-off", topics: [] }, false],
])("a public %s with the body %j fits: %s", (displayType, body, fits) => {
  expect(accepts(ShareOpenResult, { publicPage: { name: "n", invitation: false, displayType, body } })).toBe(fits)
})

// The first row is exactly at both limits: 43 characters for the token, and 22 for the marker,
// which is 16 * 4 / 3 rounded up. The others go one over a limit or use padding, which a marker
// can't contain.
test.each([
  ["t".repeat(43), "-_".repeat(11), 1],
  ["t".repeat(44), "m", 0],
  ["t", "m".repeat(23), 0],
  ["t", "m=", 0],
])("the reading signal of token %s and marker %s is sent %i times", async (token, marker, times) => {
  const { requests } = await connectToScript(answer(204))
  const signal = ReadingSignalClient.mutation(ArtifactLibraryInvitationGroup, "signalReading")
  // `allSettled` turns a rejection into a value, so the requests can still be counted after it.
  const [outcome] = await Promise.allSettled([signal({ payload: { token, marker } })])
  expect([requests.length, outcome.status]).toEqual([times, times ? "fulfilled" : "rejected"])
})
