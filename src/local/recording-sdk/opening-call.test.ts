import { expect, test } from "vitest"
import { makeManualClock } from "../manual-clock.ts"
import { playOpeningCall } from "./opening-call.ts"
import { makeRecordingSdk } from "./recording-sdk.ts"

test("the opening call starts once the app detects calls for Mara, and only once", async () => {
  const clock = makeManualClock()
  const { control, module } = makeRecordingSdk(clock)
  const heard: Array<string> = []
  playOpeningCall(control, clock.schedule, () => heard.push("said"))
  module.addEventListener("meeting-detected", () => heard.push("detected"))
  await module.init({ apiUrl: "", api_url: "", acquirePermissionsOnStartup: [] })
  await clock.advance(60_000)
  expect(heard).toEqual([])

  control.setUser("Idris Bell")
  module.addEventListener("log", () => {})
  await clock.advance(60_000)
  expect(heard).toEqual([])

  control.setUser("Mara Whitlock")
  await clock.advance(600_000)
  expect(heard).toEqual(["said", "detected"])
})
