import { expect, test } from "vitest"
import { makeManualClock } from "../manual-clock.ts"
import { PRACTICE_LINE } from "./call-script.ts"
import { answerPracticeCall } from "./practice-answer.ts"
import { makeRecordingSdk } from "./recording-sdk.ts"

test("the practice line is said once in each recording without a call", async () => {
  const clock = makeManualClock()
  const { control, module } = makeRecordingSdk(clock)
  const finals: Array<string> = []
  module.addEventListener("realtime-event", (payload) => {
    const { data, event } = payload as { event: string; data: { data: { words: Array<{ text: string }> } } }
    if (event === "transcript.data") finals.push(data.data.words.map(({ text }) => text).join(" "))
  })
  answerPracticeCall(control, clock.schedule)
  await module.init({ apiUrl: "", api_url: "", acquirePermissionsOnStartup: [] })
  for (const heard of [[PRACTICE_LINE], [PRACTICE_LINE, PRACTICE_LINE]]) {
    await module.startRecording({ windowId: "desktop-audio", uploadToken: "token" })
    await clock.advance(10_000)
    expect(finals).toEqual(heard)
    await module.stopRecording({ windowId: "desktop-audio" })
  }
})
