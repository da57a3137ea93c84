import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { refused, SESSION_NOT_FOUND } from "./pipeline/backend.fixture.ts"
import {
  AT_REST,
  call,
  LINK_A,
  LINK_B,
  makePipelineRig,
  type PipelineRig,
  recordingOf,
} from "./pipeline/pipeline.fixture.ts"

const NOT_YET_SAVED = "Call ended: Transcript not saved yet. Keep Orvo open."

const takeDown = ({ backend }: PipelineRig) => {
  for (const name of ["postTranscript", "endDesktopSession", "createDesktopSession"] as const) {
    backend.fail(name, refused(503))
  }
}
const finalsOf = ({ backend }: PipelineRig, sessionId: string): Array<string> | undefined =>
  backend.sessions.get(sessionId)?.transcript.flatMap(({ isFinal, text }) => (isFinal ? [text] : []))
const linesOf = (id: string, count: number) => Array.from({ length: count }, (_, line) => `${id} line ${line}`)

test.each([
  { name: "the end of the call", upMs: 2500, sessions: 1 },
  { name: "all of the call", upMs: 0, sessions: 0 },
])("an outage of an hour during $name costs no line", async ({ sessions, upMs }) => {
  const rig = await makePipelineRig()
  if (upMs === 0) takeDown(rig)
  await rig.join(call("a", LINK_A, 5), upMs)
  takeDown(rig)
  await rig.advance(5000 - upMs)
  await rig.hangUp("a")
  // Detection stops and starts again meanwhile.
  rig.sdk.exit(0)
  await rig.advance(3_600_000)
  expect([rig.backend.sessions.size, rig.screen.toasts]).toEqual([sessions, [NOT_YET_SAVED]])

  rig.backend.heal()
  await rig.advance(90_000)
  expect(finalsOf(rig, "session-1")).toEqual(linesOf("a", 5))
  expect(rig.traces()).toEqual(AT_REST)
  expect(rig.screen.toasts).toEqual([NOT_YET_SAVED, "Transcript saved: Summary generating."])
  expect(rig.backend.sent("reportRecordingHealth")).toMatchObject([
    ["session-1", { stopReason: "meeting_ended", captureSegments: 1, finalsDelivered: 5, finalsLost: 0 }],
  ])
  expect(rig.backend.sent("postParticipantEvent")).toHaveLength(1)
})

test.each([368, 494, 613])("an outage of %d seconds in which requests hang costs no line", async (seconds) => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A, 5), 2500)
  const names = ["postTranscript", "endDesktopSession", "getDesktopSession"] as const
  for (const name of names) rig.backend.slow(name, 3_600_000)
  await rig.advance(3000)
  await rig.hangUp("a")
  // While the last attempt still waits for the response to a line.
  await rig.advance(seconds * 1000)
  rig.backend.heal()
  await rig.advance(120_000)
  expect([finalsOf(rig, "session-1"), rig.traces()]).toEqual([linesOf("a", 5), AT_REST])
})

test("a session that is created late in a call opens its thread and gets what was said before", async () => {
  const rig = await makePipelineRig()
  rig.backend.fail("createDesktopSession", refused(503), 3)
  await rig.join(call("a", LINK_A, 60), 9000)
  expect(rig.traces()).toEqual(recordingOf("a", "session-1"))
  expect(finalsOf(rig, "session-1")).toEqual(linesOf("a", 9))
  expect(rig.screen.paths).toEqual(["/threads/thread-1?sessionId=session-1&tab=whisper"])
  expect(rig.stores.sessionMarkerStore.value).toMatchObject([{ sessionId: "session-1" }])
  expect(rig.currentCaptureSession()).toMatchObject({ activeBackendSessionId: "session-1" })
})

test.each([refused(403), SESSION_NOT_FOUND])(
  "a recording that the backend refuses to save (%#) ends at once, says so and isn't started again",
  async (error) => {
    const rig = await makePipelineRig()
    rig.backend.fail("createDesktopSession", error)
    await rig.join(call("a", LINK_A, 60), 1000)
    rig.sdk.emit("meeting-detected", { window: call("a", LINK_A).window })
    await rig.advance(60_000)
    expect([rig.traces(), rig.created().length]).toEqual([AT_REST, 1])
    expect(rig.screen.toasts).toEqual(["Can't record this call: No transcript will be saved."])

    // The app may have been updated because of that.
    rig.backend.heal()
    const relaunched = await makePipelineRig({ after: rig })
    await relaunched.join(call("a", LINK_A, 60), 1000)
    expect(relaunched.traces()).toEqual(recordingOf("a", "session-1"))
  },
)

test("recording that is switched off remotely ends a call that has no session yet", async () => {
  let isEnabled = true
  const rig = await makePipelineRig({ isRecordingEnabled: () => isEnabled })
  rig.backend.fail("createDesktopSession", refused(503))
  await rig.join(call("a", LINK_A, 60), 1000)
  isEnabled = false
  await rig.advance(5000)
  expect(rig.traces()).toEqual(AT_REST)
})

test("the transcript of a user who signs out waits for them, and only they hear about it", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A, 8), 3000)
  await rig.signIn(null)
  await rig.advance(6000)
  await rig.hangUp("a")
  await rig.signIn("idris")
  await rig.join(call("b", LINK_B, 2), 3000)
  await rig.hangUp("b")
  expect(rig.screen.toasts).toEqual(["Call ended: Summary generating."])

  await rig.signIn("mara")
  await rig.advance(1000)
  expect([finalsOf(rig, "session-1"), finalsOf(rig, "session-2")]).toEqual([linesOf("a", 8), linesOf("b", 2)])
  expect(rig.screen.toasts.slice(1)).toEqual(["Transcript saved: Summary generating."])
  expect(rig.traces()).toEqual(AT_REST)
})

test("a quit in an outage loses the unsent lines, and shows nothing more", async () => {
  const rig = await makePipelineRig()
  takeDown(rig)
  await rig.join(call("a", LINK_A, 2), 2000)
  await rig.hangUp("a")
  await rig.during(rig.hook.shutdown, 5000)
  expect(rig.screen.toasts).toEqual([NOT_YET_SAVED])
  expect(rig.logged("desktop.transcript.buffer.exhausted")).toMatchObject([{ annotations: { finalDropped: 2 } }])
})

test("the next recording waits neither for old lines nor for their answers", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A, 300), 3000)
  rig.backend.slow("postTranscript", 30_000)
  await rig.advance(120_000)
  await rig.invoke(IpcChannel.RecordingStop)
  expect(await rig.start({ kind: "home" })).toMatchObject({ outcome: "started" })
})

test("a backend that accepts no lines of a call but its end delays the summary by two to three minutes", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A, 5), 2500)
  rig.backend.fail("postTranscript", refused(500))
  await rig.advance(3000)
  await rig.hangUp("a")
  await rig.advance(110_000)
  expect(rig.traces().activeSessions).toEqual(["session-1"])
  await rig.advance(70_000)
  expect(rig.traces()).toEqual(AT_REST)
  expect(rig.backend.sent("reportRecordingHealth")).toMatchObject([
    ["session-1", { finalsDelivered: 2, finalsLost: 3 }],
  ])
  expect(rig.screen.toasts).toEqual([NOT_YET_SAVED, "Transcript incomplete: Part of it couldn't be saved."])
})

test("a call in which nothing was said promises no summary", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A))
  await rig.hangUp("a")
  expect(rig.screen.toasts).toEqual(["Call ended: No transcript was saved."])
})

test("of more than twenty calls that wait, the oldest is given up", async () => {
  const rig = await makePipelineRig()
  takeDown(rig)
  for (let number = 0; number <= 20; number++) {
    await rig.join(call(`call-${number}`, `https://zoom.us/j/9551234${1000 + number}`, 1), 1000)
    await rig.hangUp(`call-${number}`)
  }
  rig.backend.heal()
  await rig.advance(60_000)
  const saved = [...rig.backend.sessions.keys()].map((id) => finalsOf(rig, id)?.join())
  expect(saved.toSorted()).toEqual(Array.from({ length: 20 }, (_, index) => `call-${index + 1} line 0`).toSorted())
  expect(rig.logged("desktop.transcript.buffer.exhausted")).toMatchObject([{ annotations: { finalDropped: 1 } }])
})
