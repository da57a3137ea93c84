import { expect, test } from "vitest"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { at, botSession } from "#web/meetings/meetings.fixture.ts"
import { callStateOf, resolveThreadCallSession, toCompanionView } from "./thread-call-session.ts"

const own = (id: string, status: CallBotSession["status"], endedAt: string | null = null) =>
  botSession(id, { threadId: "t" as CallBotSession["threadId"], status, endedAt })
const RECORDING = { threadId: "t", sourceSessionId: "desktop" }

test.each([
  ["a live bot beats everything", [own("over", "ended", at(9)), own("live", "joining")], RECORDING, "panel", "live"],
  ["the active meeting beats the panel", [own("over", "ended")], RECORDING, "panel", "desktop"],
  ["another thread's meeting doesn't count", [], { ...RECORDING, threadId: "other" }, null, null],
  ["the panel beats an ended session", [own("over", "ended")], null, "panel", "panel"],
  ["a cancelled session is skipped", [own("off", "cancelled", at(9)), own("a", "failed", at(1))], null, "off", "a"],
  ["the last to end is taken", [own("a", "ended", at(1)), own("b", "ended", at(2))], null, null, "b"],
  ["of equal ends the first is taken", [own("a", "ended", at(1)), own("b", "ended", at(1))], null, null, "a"],
])("%s", (_, sessions, activeMeeting, panelSessionId, expected) => {
  expect(resolveThreadCallSession(sessions, "t", activeMeeting, panelSessionId)).toBe(expected)
})

test.each([
  ["desktop", null, "ended"],
  ["desktop", "removed", "removed"],
  ["zoom", null, "removed"],
  ["zoom", "removed", "removed"],
  ["zoom", "call_over", "ended"],
] as const)("a %s session that ended for the reason %s reads as %s", (meetingPlatform, endReason, state) => {
  expect(callStateOf(botSession("s", { meetingPlatform, endReason }), true)).toBe(state)
})

test("an unreadable start and an empty link read as null", () => {
  const recording = botSession("r", { meetingPlatform: "desktop", meetingLink: "", startedAt: " " })
  expect(toCompanionView(recording)).toMatchObject({ startedAt: null, meetingLink: null, meetingSource: "desktop" })
})
