import { expect, test } from "vitest"
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import {
  canRetryRun,
  formatRunSummary,
  isRunUnread,
  lastRunLabel,
  parseNeedsApproval,
  runStatusLabel,
} from "./run-labels.ts"

const NOW = new Date("2026-03-04T12:00:00Z")
const ago = (minutes: number) => new Date(NOW.getTime() - minutes * 60_000)

test.each([
  [{ outcome: "failed", failureCode: "stopped" }, "Stopped"],
  [{ outcome: "failed", failureCode: "needs_approval" }, "Needs approval"],
  [{ outcome: "failed", failureCode: "connector_missing" }, "Failed"],
  [{ outcome: "succeeded", attemptStartedAt: ago(60) }, "Succeeded"],
  [{}, "Queued"],
  [{ attemptStartedAt: ago(8) }, "Running"],
  [{ attemptStartedAt: ago(8.001) }, "Failed"],
] as const)("the status of %j is %s", (run, label) => expect(runStatusLabel(run, NOW)).toBe(label))

test.each([
  [{}, true],
  [{ failureCode: "stopped" }, false],
  [{ summary: "subject not identified" }, false],
  [{ outcome: "succeeded" }, false],
  [{ endedAt: undefined }, false],
] as const)("a failed run with %j can be retried: %s", (run, canRetry) =>
  expect(canRetryRun({ endedAt: NOW, outcome: "failed", ...run } as AutomationRun)).toBe(canRetry),
)

test.each([
  [{}, true],
  [{ failureCode: "stopped" }, false],
  [{ openedAt: ago(5) }, false],
  [{ openedAt: ago(5), endedAt: ago(6) }, false],
  [{ openedAt: ago(5), endedAt: ago(4) }, true],
] as const)("%j is unread: %s", (run, isUnread) => expect(isRunUnread(run)).toBe(isUnread))

test.each([
  ["needs approval: mcp__hubspot__create_note; see a_b; c", "Needs approval: create note in HubSpot; see a_b; c"],
  ["needs approval: save_skill", "Needs approval: save skill"],
  ["connector missing: drive", "Connector missing: Google Drive"],
  ["connector missing: unheard; more", "Connector missing: unheard; more"],
  ["subject not identified", "Subject not identified"],
  ["", ""],
])("the summary %j reads %j", (summary, text) => expect(formatRunSummary(summary)).toBe(text))

test.each([
  ["needs approval: mcp__hubspot__create_note ; more", { tool: "create_note", provider: "hubspot" }],
  ["needs approval: ; more", null],
  ["failed; needs approval: x", null],
])("the tool that %j waits for is %j", (summary, tool) => expect(parseNeedsApproval(summary)).toEqual(tool))

test.each([
  [-5, "0 minutes ago"],
  [59.9, "59 minutes ago"],
  [60, "1 hour ago"],
  [1439, "23 hours ago"],
  [1440, "yesterday"],
  [2880, "2 days ago"],
])("a run that ended %d minutes ago ran %s", (minutes, text) =>
  expect(lastRunLabel(ago(minutes), NOW)).toBe(`Last run ${text}`),
)
