/*
 * Checks that the listed default titles are recognised after normalising, and which form other
 * titles are compared in.
 */
import { expect, test } from "vitest"
import { comparableCallTitle, GENERIC_CALL_TITLES, normalizeCallTitle } from "./call-title.ts"

test("every default title is recognised by its own pattern", () => {
  expect(GENERIC_CALL_TITLES.filter(({ pattern, sample }) => !pattern.test(normalizeCallTitle(sample)))).toEqual([])
})

// A tab is a control character and is removed before spaces are collapsed, so its words join. The
// last case ends in punctuation beyond 16 bits, which must go as one character.
test.each([
  ["ＺＯＯＭ Meeting.", null],
  ["Zoom Mee\u200bting", null],
  ["Ada’s Personal Meeting Room", null],
  ["田中のZoomミーティング", null],
  ["민수의 Zoom 회의", null],
  [" … \u200d!", null],
  [null, null],
  ["Zoom Meeting with Vessim", "zoom meeting with vessim"],
  ["  Weekly   Sync! | Personal", "weekly sync"],
  ["Weekly\tSync", "weeklysync"],
  ["x | anonymous | personal", "x | anonymous"],
  ["(Q3) Review 🎉!!!", "(q3) review 🎉"],
  ["Review \u{10100}", "review"],
])("the title %j compares as %j", (title, comparable) => expect(comparableCallTitle(title)).toBe(comparable))
