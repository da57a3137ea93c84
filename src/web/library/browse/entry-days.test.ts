import { expect, onTestFinished, test, vi } from "vitest"
import { dayHeading, groupEntriesByDay, lastActionLabel } from "./entry-days.ts"

const local = (time: string) => new Date(time)

test.for([
  ["2026-03-04T00:19:30", "viewed", "Today", "Just now"],
  ["2026-03-05T08:00", "created", "Today", "Created Just now"],
  ["2026-03-03T23:50", "edited", "Yesterday", "Edited 30m ago"],
  ["2026-03-03T22:00", "shared", "Yesterday", "Shared Yesterday"],
  ["2026-03-02T23:59", "viewed", "Mon, Mar 2", "Mar 2"],
  ["2025-12-30T12:00", "viewed", "Tue, Dec 30, 2025", "Dec 30, 2025"],
] as const)("at 00:20 on March 4, after a flight to the east, %s", ([time, action, heading, label]) => {
  vi.stubEnv("TZ", "Pacific/Auckland")
  onTestFinished(() => void vi.unstubAllEnvs())
  const now = local("2026-03-04T00:20")
  expect([dayHeading(local(time), now), lastActionLabel(action, local(time), now)]).toEqual([heading, label])
})

test("days and their entries are listed newest first", () => {
  const now = local("2026-03-04T15:00")
  const entries = ["2026-03-03T09:00", "2026-03-04T00:00", "2026-03-04T12:30"].map((time) => ({
    lastActionAt: local(time),
  }))
  const labelled = groupEntriesByDay(entries, now).map((group) => [
    group.heading,
    group.entries.map(({ lastActionAt }) => lastActionLabel("viewed", lastActionAt, now)),
  ])
  expect(labelled).toEqual([
    ["Today", ["2h ago", "15h ago"]],
    ["Yesterday", ["Yesterday"]],
  ])
})
