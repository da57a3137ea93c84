import { expect, test } from "vitest"
import { callCardRefusalContent, manualStartBlockedContent, type StartRefusal } from "./start-refusal.ts"

test.each<[Pick<StartRefusal, "reason"> & Partial<StartRefusal>, string | undefined]>([
  [{ reason: "permission_missing" }, "Please try again."],
  [{ reason: "permission_missing", permission: "screen_recording" }, "Orvo needs screen and audio recording access."],
  [{ reason: "meeting_unconfirmed" }, "Orvo couldn't match this call to the meeting."],
  [{ reason: "meeting_unconfirmed", appStartAvailable: true }, "Couldn't match the call. Start from Home."],
  [{ reason: "bot_availability_unknown", appStartAvailable: false }, "Try Join and add Orvo instead."],
  [{ reason: "recording_remotely_disabled" }, undefined],
])("%j reads %j, in the app and on a card", (refusal, body) => {
  const content = callCardRefusalContent({ permission: null, ...refusal })
  expect(content).toEqual(body ? { title: "Couldn't start transcribing", body } : null)
  expect(manualStartBlockedContent(refusal.reason, refusal.permission ?? null, refusal)).toEqual(content)
})

test("only a call card says that a recording is already active", () => {
  expect(manualStartBlockedContent("already_recording", null)).toBeNull()
  expect(callCardRefusalContent({ reason: "already_recording", permission: null })?.title).toBe(
    "A recording is already active",
  )
})
