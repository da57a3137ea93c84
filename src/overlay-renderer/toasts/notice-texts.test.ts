import { expect, test } from "vitest"
import { toNoticeCard } from "./notice-texts.ts"

test.each([
  [{ variant: "still_recording", body: "" }, "Orvo is still recording", "It's running in the background."],
  [{ variant: "still_recording", title: "", body: "Since noon" }, "", "Since noon"],
  [{ variant: "stop_failed" }, "Couldn't stop recording", "Retrying… Don't want to wait?"],
  [{ variant: "info_only", title: "Saved", meetingTitle: "Renewal" }, "Saved", ""],
  [{ variant: "info_only", meetingTitle: "Renewal" }, "Renewal", ""],
  [{ variant: "info_only" }, "Orvo", ""],
] as const)("%j", (payload, title, subtitle) => {
  expect(toNoticeCard({ title: null, body: null, meetingTitle: null, ...payload })).toMatchObject({ title, subtitle })
})
