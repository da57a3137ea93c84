// @vitest-environment happy-dom
import { afterEach, expect, test } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { captureFirstTouch, FIRST_TOUCH_KEY, readFirstTouch, sanitizeAttributionValue } from "./first-touch.ts"

afterEach(() => localStorage.clear())

const DAY = 86_400_000
const PAGE = { referrer: "https://news.example/", landing_page: "/signup" }

test.each<[string, Array<[day: number, query: string]>, object | null]>([
  ["a visit without parameters is no touch", [[0, "?page=2"]], null],
  [
    "the first campaign stays",
    [
      [0, "?utm_source=a"],
      [1, "?gclid=b"],
    ],
    { utm_source: "a", ...PAGE, captured_at: 0 },
  ],
  [
    "a new referral joins it",
    [
      [0, "?utm_source=a&ref=x"],
      [1, "?ref=y"],
    ],
    { utm_source: "a", ref: "y", ...PAGE, captured_at: 0 },
  ],
  [
    "a campaign takes over a referral",
    [
      [0, "?ref=x"],
      [1, "?gclid=b"],
    ],
    { gclid: "b", ref: "x", ...PAGE, captured_at: DAY },
  ],
  [
    "after a week it begins anew",
    [
      [0, "?utm_source=a"],
      [8, "?gclid=b"],
    ],
    { gclid: "b", ...PAGE, captured_at: 8 * DAY },
  ],
])("%s", (_name, visits, stored) => {
  for (const [day, query] of visits) captureFirstTouch(query, PAGE.referrer, PAGE.landing_page, day * DAY)
  expect(JSON.parse(localStorage.getItem(FIRST_TOUCH_KEY) ?? "null")).toEqual(stored)
})

test("a record with a future date or the wrong shape is ignored", () => {
  const warnings = recordConsole("warn")
  for (const record of [
    { ref: "x", captured_at: 1 },
    { ref: 5, captured_at: 0 },
  ]) {
    localStorage.setItem(FIRST_TOUCH_KEY, JSON.stringify(record))
    expect(readFirstTouch(0)).toBeNull()
  }
  expect(warnings.map(([text]) => text)).toEqual(["attribution read failed"])
})

test("control characters are removed from values, and a long value isn't cut inside a character", () => {
  expect(sanitizeAttributionValue("\u0000\u007f\u009f")).toBeNull()
  expect(sanitizeAttributionValue(`\n${"a".repeat(255)}😀b`)).toBe("a".repeat(255))
})
