import { expect, test } from "vitest"
import { formatTimeAgo } from "./time-ago.ts"

const DAY = 86_400

test.each([
  [-600, "just now"],
  [59, "just now"],
  [60, "1m ago"],
  [DAY - 1, "23h ago"],
  [7 * DAY - 1, "6d ago"],
  [29 * DAY, "4w ago"],
  [30 * DAY, "1mo ago"],
  [364 * DAY, "12mo ago"],
  [365 * DAY, "1y ago"],
  [Number.NaN, ""],
])("a time %d seconds ago reads %j", (seconds, text) => expect(formatTimeAgo(new Date(-seconds * 1000), 0)).toBe(text))
