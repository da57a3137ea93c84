import { expect, test } from "vitest"
import { indexMeetingOverrides, overrideFromWire, type OverrideRow, resolveMeetingOverride } from "./recording-mode.ts"

const series: OverrideRow = { calendarEventId: "first", scope: "series", seriesId: "weekly", mode: "notetaker" }

test.each<[string, Array<OverrideRow>, string | null]>([
  ["none", [{ calendarEventId: "other", mode: "notetaker" }], null],
  ["the series", [series], "notetaker"],
  ["the occurrence before its series", [{ calendarEventId: "today", mode: "do_not_record" }, series], "do_not_record"],
  [
    "a series row without a series id",
    [{ ...series, calendarEventId: "today", seriesId: null, mode: "call_participant" }, series],
    "call_participant",
  ],
  [
    "an occurrence stored under the series id",
    [{ calendarEventId: "weekly", mode: "do_not_record" }, series],
    "do_not_record",
  ],
  ["the later of two", [series, { ...series, mode: "do_not_record" }], "do_not_record"],
])("a meeting's override: %s", (_name, rows, mode) => {
  expect(
    resolveMeetingOverride(indexMeetingOverrides(rows.map(overrideFromWire)), { id: "today", seriesId: "weekly" }),
  ).toBe(mode)
})
