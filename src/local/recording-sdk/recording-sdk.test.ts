import { expect, test } from "vitest"
import { makeManualClock } from "../manual-clock.ts"
import { type CallScript, conversationAt, TEAMS_MEETING } from "./call-script.ts"
import { makeRecordingSdk } from "./recording-sdk.ts"

const ADA = { id: 2, name: "Ada", email: null, isHost: false }
const BEN = { id: 3, name: "Ben", email: null, isHost: false }

const SHORT_CALL: CallScript = {
  window: { id: "w1", title: "Pilot", url: null, platform: "zoom" },
  steps: [
    { at: 0, who: ADA, does: "join" },
    { at: 1500, who: ADA, does: "say", text: "Hello there everyone", lasts: 1000 },
    { at: 3000, who: BEN, does: "join" },
  ],
  endsAt: 4000,
}

const EVENTS = ["meeting-detected", "meeting-closed", "recording-started", "recording-ended", "shutdown"]

const setUp = async () => {
  const clock = makeManualClock()
  const { control, module } = makeRecordingSdk(clock)
  const events: Array<string> = []
  for (const type of EVENTS) {
    module.addEventListener(type, (payload) => {
      events.push(`${type} ${(payload as { window?: { id: string } }).window?.id ?? ""}`.trim())
    })
  }
  module.addEventListener("realtime-event", (payload) => {
    const { data, event } = payload as { event: string; data: { data: { words?: Array<{ text: string }> } } }
    const said = data.data.words?.map(({ text }) => text).join(" ")
    if (event !== "audio_mixed_raw.data") events.push([event, said].filter(Boolean).join(": "))
  })
  await module.init({ apiUrl: "", api_url: "", acquirePermissionsOnStartup: [] })
  control.startCall(SHORT_CALL)
  const record = () => module.startRecording({ windowId: "w1", uploadToken: "token" })
  return { clock, control, module, events, record }
}

test("a recording gets the call's participants, the transcript while people speak, and the call's end", async () => {
  const { clock, events, record } = await setUp()
  await clock.advance(1000)
  await record()
  await clock.advance(10_000)
  expect(events).toEqual([
    "meeting-detected w1",
    "recording-started w1",
    "participant_events.join",
    "transcript.partial_data: Hello there",
    "transcript.data: Hello there everyone",
    "participant_events.join",
    "recording-ended w1",
    "meeting-closed w1",
  ])
})

test("the Ostrel meeting's call is between the signed-in user and Ostrel's guest", async () => {
  const { clock, control, module, record } = await setUp()
  const present: Array<unknown> = []
  module.addEventListener("realtime-event", (payload) => {
    const { data, event } = payload as { event: string; data: { data: { participant: { email: string } } } }
    if (event === "participant_events.join") present.push(data.data.participant.email)
  })
  control.setUser("Sunniva Roth", "sunniva@halvorn.example")
  control.startCall({ ...SHORT_CALL, ...conversationAt(TEAMS_MEETING.meetingLink) })
  await record()
  await clock.advance(2000)
  expect(present).toEqual(["sunniva@halvorn.example", "ben@ostrel.example"])
})

test("a Teams call is reported without its link, and with its name once the user has joined", async () => {
  const { clock, control, module } = await setUp()
  const windows: Array<unknown> = []
  for (const type of ["meeting-detected", "meeting-updated"]) {
    module.addEventListener(type, (payload) => windows.push((payload as { window: unknown }).window))
  }
  const window = { id: "w2", title: "Pilot", url: "https://teams.microsoft.com/meet/1", platform: "teams" } as const
  control.startCall({ ...SHORT_CALL, window, joinScreenMs: 5000 })
  await clock.advance(5000)
  expect(windows).toEqual([
    { ...window, url: null, title: "Meeting join" },
    { ...window, url: null },
  ])
})

test("a line that is interrupted by a stop is finished before the stop is confirmed", async () => {
  const { clock, control, events, module, record } = await setUp()
  control.confirmStopsBy({ afterMs: 100 })
  await record()
  await clock.advance(1600)
  await module.stopRecording({ windowId: "w1" })
  events.length = 0
  await clock.advance(2000)
  expect(events).toEqual(["transcript.data: Hello there everyone", "recording-ended w1"])
})

test("confirmations can be late, missing or for another window", async () => {
  const started = async (
    confirmation: Parameters<ReturnType<typeof makeRecordingSdk>["control"]["confirmStartsBy"]>[0],
  ) => {
    const { clock, control, events, record } = await setUp()
    control.confirmStartsBy(confirmation)
    await record()
    const after: Array<string> = []
    for (const ms of [100, 900]) {
      events.length = 0
      await clock.advance(ms)
      after.push(events.filter((event) => event.startsWith("recording-started")).join())
    }
    return after
  }
  expect(await started({ afterMs: 500 })).toEqual(["", "recording-started w1"])
  expect(await started({ forWindow: "w9" })).toEqual(["recording-started w9", ""])
  expect(await started("never")).toEqual(["", ""])
})

test("operations can hang or fail on command, and always fail after the native process has exited", async () => {
  const { clock, control, events, module, record } = await setUp()
  control.setFault("stopRecording", "hang")
  await record()
  const hanging = Promise.race([module.stopRecording({ windowId: "w1" }), clock.advance(60_000).then(() => "waits")])
  expect(await hanging).toBe("waits")
  control.setFault("stopRecording", { refuse: "busy" })
  await expect(module.stopRecording({ windowId: "w1" })).rejects.toThrow("busy")

  control.exit(1)
  expect(events.at(-1)).toBe("shutdown")
  expect(control.openRecordings()).toEqual([])
  await expect(module.listDevices()).rejects.toThrow("not started or is no longer accepting commands")
})
