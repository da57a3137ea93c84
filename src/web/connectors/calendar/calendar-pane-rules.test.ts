import { expect, test } from "vitest"
import { calendarConnectButtonLabel, outlookCalendarDescription } from "./calendar-pane-rules.ts"

test.each([
  ["unavailable", "mara@halvorn.example", "Couldn't load"],
  ["connected", "mara@halvorn.example", "Connected as mara@halvorn.example"],
  ["connected", null, "Allows read access"],
  ["needs_reauth", "mara@halvorn.example", "Allows read access"],
] as const)("Outlook, %s with the account %s, is described as %s", (state, account, text) => {
  expect(outlookCalendarDescription(state, account)).toContain(text)
})

test.each([
  [true, true, "blocked", "Connecting…"],
  [false, true, "blocked", "Reconnect"],
  [false, false, "blocked", "Try again"],
  [false, false, "waiting", "Try again"],
  [false, false, "approved", "Connect"],
] as const)("connecting %s, expired %s, approval %s: the button reads %s", (connecting, expired, approval, label) => {
  expect(calendarConnectButtonLabel(connecting, expired, approval)).toBe(label)
})
