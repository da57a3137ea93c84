/*
 * Runs the audio capture manager on local SDK bindings and checks its session through start,
 * pause, resume and stop. `control` makes the SDK refuse calls or end recordings, `os.missing`
 * withdraws a permission, and `unexpected` collects the ends that the manager reports. Since a
 * resume opens a new recording, the ids "rec-1" and "rec-2" show which one a result belongs to.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import type { CapturePermission } from "../permissions/permission-gates.ts"
import { makeAudioCaptureManager } from "./audio-capture-manager.ts"
import { collect, makeLocalBindings } from "./local-sdk.fixture.ts"

const CONTEXT = { calendarEventId: "event", meetingLink: null, title: "Pilot" }

const setUp = async () => {
  const local = await makeLocalBindings()
  // Read anew at each check, so a test can withdraw a permission between two calls.
  const os = { missing: null as CapturePermission | null }
  const audio = makeAudioCaptureManager({
    ...local,
    permissions: { captureBlockedLive: Effect.sync(() => os.missing) },
  })
  const start = (ms = 0) => local.resultOf(audio.startCapture(CONTEXT), ms)
  return { ...local, audio, os, start, unexpected: collect(audio.onUnexpectedStop) }
}

test("without a permission asks neither the backend nor the SDK, at the start and at a resume", async () => {
  const { audio, backend, control, os, resultOf, start } = await setUp()
  os.missing = "microphone"
  expect(await start()).toMatchObject({
    _tag: "CapturePermissionError",
    message: "Cannot start capture: microphone permission not granted",
    permission: "microphone",
  })
  // The only call is the "init" of the set-up: the permission is checked before anything is
  // started.
  expect([backend.minted, control.asked()]).toEqual([0, ["init"]])

  os.missing = null
  await start()
  await resultOf(audio.pauseCapture)
  os.missing = "screen_recording"
  expect(await resultOf(audio.resumeCapture)).toMatchObject({
    message: "Cannot resume capture: screen_recording permission not granted",
  })
  // The refused resume leaves the session paused, so it can be tried again once the permission is
  // back.
  expect([backend.minted, audio.currentSession()?.state]).toEqual([1, "paused"])
})

test("a pause closes the recording, and a resume opens one that counts from the first start", async () => {
  const { audio, control, now, realtime, resultOf, start, unexpected } = await setUp()
  const chunks = collect(audio.onTranscript)
  const startedAt = new Date(now())
  await start(60_000)
  expect(await resultOf(audio.pauseCapture, 30_000)).toMatchObject({ id: "rec-1", state: "paused" })
  expect(control.openRecordings()).toEqual([])

  // The resume comes 60 + 30 = 90 s after the first start. A word 3 s into the second recording is
  // therefore reported at 93 s.
  const resumed = await resultOf(audio.resumeCapture)
  expect(resumed).toMatchObject({ id: "rec-2", state: "capturing", startedAt, meetingContext: CONTEXT })
  realtime("transcript.data", { words: [{ text: "So", start_timestamp: { relative: 3 } }] })
  expect(chunks).toMatchObject([{ spokenStartRelative: 93 }])

  expect(await resultOf(audio.stopCapture)).toMatchObject({ sessionId: "rec-2" })
  expect([audio.currentSession(), unexpected]).toEqual([null, []])
})

test("refuses to pause without a recording and to resume one that isn't paused", async () => {
  const { audio, resultOf, start } = await setUp()
  expect(await resultOf(audio.pauseCapture)).toMatchObject({ message: "Cannot pause: no active recording" })
  await start()
  // A session exists here, but it is capturing, and that state is what the resume refuses.
  expect(await resultOf(audio.resumeCapture)).toMatchObject({ message: "Cannot resume: no paused recording" })
})

test("keeps the session when the SDK fails, and clears it when a stop finds nothing", async () => {
  const { audio, control, resultOf, start } = await setUp()
  await start()
  // "busy" doesn't mean that there was nothing to stop. The recording may still run, so neither
  // the stop nor the pause may change the session.
  control.setFault("stopRecording", { refuse: "busy" })
  await resultOf(audio.stopCapture)
  await resultOf(audio.pauseCapture)
  expect(audio.currentSession()?.state).toBe("capturing")

  control.setFault("stopRecording", null)
  await resultOf(audio.pauseCapture)
  // The second pause finds nothing to stop, which counts as success. The stop after it meets the
  // same answer, passes it on as an error, and still clears the session.
  expect(await resultOf(audio.pauseCapture)).toMatchObject({ state: "paused" })
  expect(await resultOf(audio.stopCapture)).toMatchObject({ message: "No active recording to stop" })
  expect(audio.currentSession()).toBeNull()
})

test("reports an unexpected end, also after a failed pause, unless it is that of the recording being paused", async () => {
  const { advance, audio, begin, bindings, control, resultOf, start, unexpected } = await setUp()
  await start()
  // The stop gets no confirmation, so the pause is still waiting when the recording ends for
  // another reason. That end belongs to the pause and isn't reported.
  control.confirmStopsBy("never")
  const pause = begin(audio.pauseCapture)
  bindings.endForRuntimeExit()
  await advance(0)
  expect([pause.result, unexpected]).toMatchObject([{ state: "paused" }, []])

  await resultOf(audio.resumeCapture)
  // The refused pause must forget the recording it was waiting for. Otherwise the real end of
  // "rec-2" would be taken for the end of a pause and be swallowed.
  control.setFault("stopRecording", { refuse: "busy", once: true })
  await resultOf(audio.pauseCapture)
  control.endRecordingUnasked("w1")
  expect([audio.currentSession(), unexpected]).toEqual([null, ["rec-2"]])
})

test("serves all listeners of the level from one subscription", async () => {
  const { audio, control, realtime } = await setUp()
  // Two listeners, but a single one registered at the SDK for the event, and both hear the same
  // value.
  const heard = [collect(audio.onAudioLevel), collect(audio.onAudioLevel)]
  realtime("audio_mixed_raw.data", { buffer: "" })
  expect([heard, control.listenerCount("realtime-event")]).toEqual([[[0], [0]], 1])
})
