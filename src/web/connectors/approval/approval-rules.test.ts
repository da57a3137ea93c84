import { expect, test } from "vitest"
import { buildAdminSetupMessage } from "./approval-messages.ts"
import { approvalRenderState, formatRequestDate, truncateForDisplay } from "./approval-rules.ts"

test.each([
  ["reported", null, "approved"],
  ["confirmed", null, "approved"],
  ["requested", "2025-03-03", "waiting"],
  ["declined", "2025-03-03", "waiting"],
  ["declined", null, "none"],
] as const)("an approval that is %s, requested at %s, shows as %s", (state, requestedAt, shown) =>
  expect(approvalRenderState({ state, requestedAt, approvedAt: null })).toBe(shown),
)

test("a date is the UTC day, and an invalid one is none", () =>
  expect(["2025-03-03T23:30:00Z", "soon", null].map(formatRequestDate)).toEqual(["3 Mar 2025", null, null]))

test.each([
  ["a".repeat(200), "a".repeat(200)],
  ["a".repeat(201), `${"a".repeat(200)}…`],
  [`${"a".repeat(199)}😀`, `${"a".repeat(199)}…`],
])("long text is cut between characters (%#)", (text, shown) => expect(truncateForDisplay(text)).toBe(shown))

test("the setup message numbers its steps, and names a redirect URL only when there is one", () => {
  expect(buildAdminSetupMessage("Gong", ["Open", "Add"], "https://r")).toContain(
    "setup:\n1. Open\n2. Add\n\nRedirect URL: https://r\n\nIt's",
  )
  expect(buildAdminSetupMessage("Gong", ["Open"], null)).toContain("setup:\n1. Open\n\nIt's")
})
