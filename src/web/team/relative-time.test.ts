import { expect, test } from "vitest"
import { formatAskedAgo, formatSentAgo } from "./relative-time.ts"

const NOW = Date.parse("2026-03-10T09:00:00Z")

test.each([
  [-2, "now", "now"],
  [0.01, "now", "now"],
  [2.9, "2 hours ago", "2 hours ago"],
  [25, "yesterday", "yesterday"],
  [8 * 24, "last week", "last week"],
  [65 * 24, "2 months ago", "9 weeks ago"],
  [400 * 24, "last year", "57 weeks ago"],
])("a time %s hours ago reads %j for an invitation and %j for a join request", (hours, sent, asked) => {
  const time = new Date(NOW - hours * 3_600_000).toISOString()
  expect([formatSentAgo(time, NOW), formatAskedAgo(time, NOW)]).toEqual([sent, asked])
})
