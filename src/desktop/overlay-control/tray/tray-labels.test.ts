/*
 * Table tests for the text of tray labels: how titles are cut, how durations are rounded and how
 * times follow a change of time zone. The expected strings are exact, so they also pin the
 * ellipsis and the separators.
 */
import { expect, it } from "vitest"
import { inTimeZone, iso, MINUTE, SECOND } from "../meetings.fixture.ts"
import { displayTitle, formatElapsed, formatMinutesLeft, formatTimeRange } from "./tray-labels.ts"

/**
 * Three emoji held together by zero-width joiners: eight UTF-16 units but one grapheme, so a cut
 * by `length` could split it.
 */
const FAMILY = "👨‍👩‍👧"

it.each([
  ["none", null, "Meet…"],
  ["only control characters", "\n\u0000\u2028\ufeff", "Meet…"],
  ["only spaces", "  ", "Meet…"],
  ["an override and a zero-width space", "a\u202eb\u200bc", "abc"],
  ["exactly the budget", "abcd", "abcd"],
  ["Japanese", "週次定例会議", "週次定例…"],
  ["Hindi", "की".repeat(5), `${"की".repeat(4)}…`],
  ["Hebrew", "פגישה", "\u2068פגיש…\u2069"],
  ["English and Arabic", "Q1 مع", "\u2068Q1 م…\u2069"],
  ["emoji within the budget", `${FAMILY}🇫🇷${FAMILY}🇫🇷`, `${FAMILY}🇫🇷${FAMILY}🇫🇷`],
  ["emoji over the budget", FAMILY.repeat(5), `${FAMILY.repeat(4)}…`],
])("truncates to four characters a title of %s", (_name, title, expected) => {
  expect(displayTitle(title, 4)).toBe(expected)
})

it.each([
  [-MINUTE, "<1m", "0m"],
  [59 * SECOND, "<1m", "1m"],
  [89 * SECOND, "1m", "1m"],
  [91 * SECOND, "1m", "2m"],
  [60 * MINUTE, "1h 00m", "60m"],
  [125 * MINUTE, "2h 05m", "125m"],
])("words %d ms as %s gone and %s left", (ms, elapsed, left) => {
  // The same gap is read both ways, as time since a start and as time until an end. The first is
  // rounded down, the second to the nearest minute, so 91 seconds give 1m and 2m.
  expect([formatElapsed(iso(0), ms), formatMinutesLeft(iso(ms), 0)]).toEqual([elapsed, left])
})

it("tolerates invalid times", () => {
  expect([formatElapsed("x", 0), formatMinutesLeft("x", 0), formatTimeRange(iso(0), "x")]).toEqual(["<1m", null, null])
})

it.each([
  ["UTC", "de-DE", "23:30 – 0:00"],
  ["Asia/Kathmandu", "de-DE", "5:15 – 5:45"],
  ["America/New_York", "en-US", "7:30 PM – 8:00 PM"],
])("after a change of the time zone to %s, formats times for %s", (zone, locale, expected) =>
  inTimeZone(zone, () => {
    const range = formatTimeRange("2026-07-01T23:30:00Z", "2026-07-02T00:00:00Z", locale)
    // `Intl` may put a narrow no-break space before PM, which `\s` also matches.
    expect(range?.replaceAll(/\s/g, " ")).toBe(expected)
  }),
)
