/*
 * Checks the two halves of the calendar step together: each row feeds the same facts to the
 * outcome, and then that outcome to the card's view, so a change in either order of cases can show
 * up here.
 */
import { expect, test } from "vitest"
import { calendarOAuthOutcome, connectCardView } from "./calendar-outcome.ts"

/**
 * The calendar at rest, the base that the rows vary.
 */
const IDLE = { isConnected: false, isInitialLoading: false, outlookGuidance: { kind: "none" }, error: null } as const
const BLOCKED = { ...IDLE, outlookGuidance: { kind: "blocked" } } as const

// The connection of before shows why both results are checked: without a finished round trip the
// outcome is user_cancel, yet the card is connected.
test.each([
  ["no return", false, true, { ...IDLE, isConnected: true }, null, "connected"],
  ["a calendar still loading", true, true, { ...IDLE, isInitialLoading: true }, null, "bare"],
  ["a connection", true, true, { ...IDLE, isConnected: true }, "success", "connected"],
  ["a connection of before", true, false, { ...IDLE, isConnected: true }, "user_cancel", "connected"],
  ["an organisation's refusal", true, false, BLOCKED, "blocked", "guidance"],
  ["an earlier refusal, without a return", false, false, BLOCKED, null, "guidance"],
  [
    "a failed attempt",
    true,
    false,
    { ...IDLE, outlookGuidance: { kind: "failed" } },
    "provider_error",
    "provider_error",
  ],
  ["an error", true, false, { ...IDLE, error: "Refused" }, "provider_error", "provider_error"],
  ["an attempt that couldn't begin", false, false, { ...IDLE, error: "Refused" }, null, "provider_error"],
  ["a user who came back", true, false, IDLE, "user_cancel", "bare"],
] as const)("after %s", (_, isReturn, hasFinished, calendar, outcome, view) => {
  expect(calendarOAuthOutcome(isReturn, hasFinished, calendar)).toBe(outcome)
  expect(connectCardView(outcome, calendar).kind).toBe(view)
})
