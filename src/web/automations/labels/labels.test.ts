import { expect, onTestFinished, test, vi } from "vitest"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { automationIdFromPath } from "../automation-id-from-path.ts"
import { formatOffsetDuration, nextRunLabel } from "./automation-labels.ts"
import { formatDayTime, formatLocalDayTime } from "./day-time.ts"

test.each([
  [false, true, ["2026-03-04T09:00:00Z"], "Paused"],
  [true, false, ["2026-03-04T09:00:00Z"], "Scheduled"],
  [true, true, [], "Scheduled"],
  [true, true, ["2026-03-05T08:00:00Z", "2026-03-04T08:00:00Z"], "Next run: Wed, Mar 4 at 9:00 AM"],
])("the next run when enabled is %s, known is %s and runs are due at %j", (enabled, known, times, label) => {
  const upcoming = { known, runs: times.map((time) => ({ runsAt: new Date(time) })) }
  expect(nextRunLabel({ automation: { enabled }, upcoming } as unknown as AutomationSummary, "Europe/Berlin")).toBe(
    label,
  )
})

test.each([
  ["2026-03-08T23:30:00Z", "Asia/Tokyo", "Today at 8:30 AM"],
  ["2026-03-08T23:30:00Z", "Nowhere/Special", "Yesterday at 11:30 PM"],
  // March 8 has only 23 hours there.
  ["2026-03-08T05:10:00Z", "America/New_York", "Yesterday at 12:10 AM"],
  ["2026-03-08T04:50:00Z", "America/New_York", "Mar 7 at 11:50 PM"],
  ["2026-03-10T09:00:00Z", "UTC", "Mar 10 at 9:00 AM"],
])("the time %s in the time zone %s reads %j", (time, timeZone, text) => {
  expect(formatDayTime(new Date(time), timeZone, new Date("2026-03-09T04:30:00Z"))).toBe(text)
})

test("a local time is in the computer's time zone, and its day is counted there", () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  const formatIn = (zone: string) => {
    vi.stubEnv("TZ", zone)
    return formatLocalDayTime(new Date("2026-03-08T23:30:00Z"), new Date("2026-03-09T04:30:00Z"))
  }
  expect(["Asia/Tokyo", "America/New_York"].map(formatIn)).toEqual(["Today at 8:30 AM", "Yesterday at 7:30 PM"])
})

test("an offset reads in hours only when it is whole hours", () => {
  expect([-60, -120, 90, 0].map(formatOffsetDuration)).toEqual(["1 hour", "2 hours", "90 minutes", "0 minutes"])
})

test.each([
  ["/automations/a%20b", "a b"],
  ["/automations/x/runs/y", "x"],
  ["/automations/x/edit", undefined],
  ["/automations/%E0", undefined],
])("the automation of the path %s is %s", (path, id) => {
  expect(automationIdFromPath(path)).toBe(id)
})
