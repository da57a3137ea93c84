import { expect, test } from "vitest"
import { aPill } from "../payloads.fixture.ts"
import { pillAccessibleName, primaryActionForPill, primaryControlFor } from "./pill-rules.ts"

test.each([
  [{}, "Pause", false, "pause"],
  [{ paused: true }, "Resume", false, "resume"],
  [{ mode: "call_participant" }, "Remove", false, "remove"],
  [{ mode: "call_participant", paused: true }, "Add", false, "add"],
  [{ actionPending: "pause" }, "Pausing…", true, "pause"],
  [{ actionPending: "resume", paused: true }, "Resuming…", true, "resume"],
  [{ actionPending: "pause", paused: true }, "Resume", false, "resume"],
  [{ serverUnreachable: true }, "Pause", false, "pause"],
  [{ serverUnreachable: true, paused: true }, "Reconnecting…", true, "resume"],
] as const)("the primary control with %j reads %s", (changes, label, busy, action) => {
  const pill = aPill(changes)
  expect(primaryControlFor(pill)).toMatchObject({ label, busy })
  expect(primaryActionForPill(pill)).toBe(action)
})

test.each([
  [{ paused: true }, "Orvo is paused"],
  [{ meetingTitle: null }, "Active call"],
  [{ meetingTitle: " " }, "Active call"],
])("the pill with %j is named %s", (changes, name) => {
  expect(pillAccessibleName(aPill(changes))).toBe(name)
})
