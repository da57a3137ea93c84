/*
 * Runs the call pipeline against a simulated SDK, backend, screen and clock, and checks what each
 * scenario leaves behind. A test builds a rig, usually lets a call join, and then disturbs it with
 * a fault, a change of user, sleep or quit. Most checks compare `rig.traces()` with `AT_REST` or
 * with `recordingOf(...)`, while the rest look at stores, requests, audits and logs. Trailing
 * numbers in calls such as `join`, `during` and `invoke` are milliseconds of simulated time. A
 * relaunch is a second rig made with `after`, which goes on with the backend and the stores of the
 * first.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { refused } from "./pipeline/backend.fixture.ts"
import {
  AT_REST,
  call,
  LINK_A,
  LINK_B,
  makePipelineRig,
  type PipelineRig,
  recordingOf,
} from "./pipeline/pipeline.fixture.ts"

test("handles a call from its detection to the end of its session", async () => {
  const rig = await makePipelineRig()
  const { backend, screen } = rig
  await rig.join(call("a", LINK_A, 6), 2100)
  expect(rig.traces()).toEqual(recordingOf("a", "session-1"))
  expect(screen.paths).toEqual(["/threads/thread-1?sessionId=session-1&tab=whisper"])
  expect(rig.orchestrator.activeCallTarget()).toEqual({ threadId: "thread-1", sessionId: "session-1" })
  expect(rig.stores.sessionMarkerStore.value).toEqual([{ sessionId: "session-1", userId: "mara" }])
  expect(rig.created()).toMatchObject([
    { meetingLink: LINK_A, platform: "zoom", calendarEventId: "event-a", recallSdkUploadId: "recording-1" },
  ])

  // A pause closes the SDK recording but keeps the backend session. The resume therefore opens
  // recording-2, still under session-1.
  expect(await rig.invoke(IpcChannel.RecordingPause, { ms: 2000 })).toEqual({ ok: true })
  expect(rig.sdk.openRecordings()).toEqual([])
  expect(screen.tray.isPaused).toBe(true)
  expect(await rig.invoke(IpcChannel.RecordingResume, { ms: 3000 })).toEqual({ ok: true })
  expect(await rig.invoke(IpcChannel.CaptureStateGet)).toMatchObject({
    id: "recording-2",
    activeBackendSessionId: "session-1",
  })
  await rig.hangUp("a")

  expect(rig.traces()).toEqual(AT_REST)
  const finals = backend.sessions.get("session-1")!.transcript.filter(({ isFinal }) => isFinal)
  expect(finals.map(({ text }) => text)).toEqual(["a line 0", "a line 1", "a line 4", "a line 5"])
  expect(screen.captureStates.map(({ state }) => state).join()).toBe("capturing,capturing,paused,capturing,stopped")
  expect(screen.callsEnded).toMatchObject([{ meetingLink: LINK_A, reason: "meeting_ended" }])
  expect(screen.toasts).toEqual(["Call ended: Summary generating."])
  expect(rig.audits()).toEqual(["granted auto", "revoked meeting_ended"])
  // The report has to agree with the transcript above: four finals, all delivered. The pause
  // splits the capture into two segments, and the duration belongs to the second one only.
  expect(backend.sent("reportRecordingHealth")).toMatchObject([
    [
      "session-1",
      {
        stopReason: "meeting_ended",
        lastSegmentDurationSeconds: 7,
        captureSegments: 2,
        transcriptFinals: 4,
        finalsDelivered: 4,
        finalsLost: 0,
        participantEventsSent: 2,
      },
    ],
  ])
  // Other requests, such as transcript posts, are filtered out because only the order of these six
  // matters. The health report has to come after the end of the session.
  const lifeOfSession = backend.requests.map(({ name }) => name).filter((name) => /Session|Health/.test(name))
  expect(lifeOfSession).toEqual([
    "createDesktopSession",
    "startWhisperSession",
    "pauseDesktopSession",
    "resumeDesktopSession",
    "endDesktopSession",
    "reportRecordingHealth",
  ])
  // The marker goes away with the session. If it stayed, the next launch would take this session
  // for one that a crash left open.
  expect(rig.stores.sessionMarkerStore.value).toEqual([])
})

// Suggestions start in all four cases. Only the link differs: one that isn't accepted is sent as
// an empty string and doesn't stop the request.
test.each([
  { link: LINK_A, sent: LINK_A },
  { link: "https://teams.cloud.microsoft/meet/2512345678901", sent: "" },
  { link: "https://halvorn.zoomgov.com/j/95500000001", sent: "" },
  { link: "https://meet.google.com", sent: "" },
])("a call at $link gets live suggestions, which are requested with a link only if it is accepted", async (test) => {
  const rig = await makePipelineRig()
  await rig.join(call("a", test.link))
  expect(rig.backend.sent("startWhisperSession")).toMatchObject([[{ meetingLink: test.sent }]])
})

test("a call that was open before the app looked for calls is recorded", async () => {
  // `prepare` starts the call before the pipeline exists, so no join event can announce it later.
  // It has to be found among the calls that are already open.
  const rig = await makePipelineRig({ isOnboarded: false, prepare: (sdk) => sdk.startCall(call("a", LINK_A)) })
  await rig.advance(5000)
  expect(rig.traces()).toEqual(AT_REST)
  await rig.during(rig.ensureRecordingRuntime, 500)
  expect(rig.traces()).toEqual(recordingOf("a", "session-1"))
})

test("the call of a user who signed out during it is ended and audited under their name when they sign in again", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A))
  await rig.signIn(null)
  rig.orchestrator.releaseCallIdentity()
  await rig.hangUp("a")
  // Nobody is signed in, so the end of the session can't be sent yet. It stays active at the
  // backend until its owner returns.
  expect(rig.traces()).toEqual({ ...AT_REST, activeSessions: ["session-1"] })

  await rig.signIn("somebody else")
  // The waiting end belongs to mara. Another user's sign-in must not send it.
  expect(rig.backend.sent("endDesktopSession")).toEqual([])
  await rig.signIn("mara")
  expect(rig.traces()).toEqual(AT_REST)
  expect(rig.audits()).toEqual(["granted auto", "revoked meeting_ended"])
})

// Each case keeps one step pending across the change of user. The refused stop fails only once, so
// a second attempt can get through.
test.each<[string, (rig: PipelineRig) => void]>([
  ["its upload token", ({ backend }) => backend.slow("mintSdkUploadToken", 2000)],
  ["its session", ({ backend }) => backend.slow("createDesktopSession", 2000)],
  ["a stop that the SDK refuses", ({ sdk }) => sdk.setFault("stopRecording", { refuse: "busy", once: true })],
])("a recording that waits for %s when another user signs in ends, and sends nothing as them", async (_name, delay) => {
  const rig = await makePipelineRig()
  delay(rig)
  // The user changes after 1000 ms, halfway through the 2000 ms that the slow answers take.
  await rig.join(call("a", LINK_A, 30), 1000)
  await rig.signIn("idris")
  await rig.advance(60_000)
  expect(rig.sdk.openRecordings()).toEqual([])
  // This covers requests of every kind, not just those about the session. One late transcript post
  // under the new user would fail it.
  expect(rig.backend.requests.filter(({ userId }) => userId === "idris")).toEqual([])
  await rig.hangUp("a")
  await rig.signIn("mara")
  expect(rig.traces()).toEqual(AT_REST)
})

test("a session that is created after its stop leaves the crash marker of the running session alone", async () => {
  const rig = await makePipelineRig()
  // The first creation takes 8000 ms, and its call is stopped before that. The second recording
  // starts after 3000 ms with a healthy backend, so its session is created first and becomes
  // session-1. The late answer arrives during the last 6000 ms and must not overwrite or clear the
  // marker of session-1.
  rig.backend.slow("createDesktopSession", 8000)
  await rig.join(call("a", LINK_A), 1000)
  await rig.during(rig.orchestrator.stopActiveRecording, 2000)
  rig.backend.heal()
  await rig.start({ kind: "home" }, 6000)
  expect([rig.backend.sessions.size, rig.traces()]).toEqual([2, recordingOf("a", "session-1")])
  expect(rig.stores.sessionMarkerStore.value).toEqual([{ sessionId: "session-1", userId: "mara" }])
})

test("a session that a crash left open is still ended after another user has recorded", async () => {
  const killed = await makePipelineRig()
  await killed.join(call("a", LINK_A))
  // The next launch belongs to another user, who must neither end mara's session nor lose its
  // marker by recording and hanging up.
  killed.backend.world.userId = "idris"
  const next = await makePipelineRig({ after: killed })
  await next.join(call("b", LINK_B))
  await next.hangUp("b")
  await next.signIn("mara")
  expect(next.traces()).toEqual(AT_REST)
})

test("sleep ends the recording, and after the wake the next call is recorded although the sidecar is gone", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A))
  await rig.during(rig.orchestrator.endActiveRecordingForSuspend)
  // The suspend ends the capture without waiting for the backend, so the session is still open
  // there when the machine goes to sleep.
  expect(rig.traces()).toEqual({ ...AT_REST, activeSessions: ["session-1"] })
  expect(rig.screen.callsEnded).toMatchObject([{ reason: "suspend" }])

  // The call ends during the sleep, and the hanging device list stands for a sidecar that no
  // longer answers.
  rig.sdk.endCall("a")
  rig.sdk.setFault("listDevices", "hang")
  rig.rearmRecordingRuntime()
  await rig.advance(5100)
  // The message appears once for the first start and once for the rearm, which shows that
  // detection was really started again.
  expect(rig.logged("auto meeting-detection is ON")).toHaveLength(2)
  // The new call has the same link as the old one, so the link alone must not make it count as
  // already handled.
  await rig.join(call("b", LINK_A))
  expect(rig.traces()).toEqual(recordingOf("b", "session-2"))
})

test.each([
  { user: "mara", activeSessions: [], audits: 1 },
  { user: "somebody else", activeSessions: ["session-1"], audits: 0 },
])("the launch after a killed process ends its session and sends its audit, for $user", async (expected) => {
  const killed = await makePipelineRig()
  // The refusal keeps the consent audit in its store, where the next launch finds it.
  killed.backend.fail("logConsentEvent", refused(503))
  await killed.join(call("a", LINK_A))
  killed.backend.heal()
  // Both launches share one request log. Clearing it makes `audits()` below count only what the
  // second launch sends.
  killed.backend.requests.length = 0
  killed.backend.world.userId = expected.user

  const next = await makePipelineRig({ after: killed })
  expect(next.traces().activeSessions).toEqual(expected.activeSessions)
  expect(next.stores.sessionMarkerStore.value).toHaveLength(expected.activeSessions.length)
  expect(next.audits()).toHaveLength(expected.audits)
})

test("starts without waiting for an SDK that hangs, and does not report it as ready when it failed", async () => {
  // Building the rig would not finish if `initialize` waited for the SDK. An answer on the channel
  // shows that the handlers are registered as well.
  const hanging = await makePipelineRig({ prepare: (sdk) => sdk.setFault("init", "hang") })
  expect(await hanging.invoke(IpcChannel.CaptureStateGet)).toBeNull()

  const broken = await makePipelineRig({ prepare: (sdk) => sdk.setFault("init", { refuse: "no sidecar" }) })
  await expect(broken.invoke(IpcChannel.SdkEnsureReady, { ms: 60_000 })).rejects.toThrow("not initialized")
  await broken.advance(60_000)
  // An earlier failure isn't final: once the fault is gone, asking again succeeds.
  broken.sdk.setFault("init", null)
  expect(await broken.invoke(IpcChannel.SdkEnsureReady)).toEqual({})
})

test("the quit ends a running recording in order", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A))
  await rig.during(rig.hook.shutdown)
  expect(rig.traces()).toEqual(AT_REST)
  expect(rig.audits()).toEqual(["granted auto", "revoked manual_stop"])
})

test.each<[string, (rig: PipelineRig) => void]>([
  ["the SDK", ({ sdk }) => sdk.confirmStopsBy({ afterMs: 1500 })],
  ["the last of the transcript", ({ backend }) => backend.slow("postTranscript", 1000)],
])("the quit waits for a stop that is still waiting for %s", async (_name, slowDown) => {
  const rig = await makePipelineRig()
  slowDown(rig)
  await rig.join(call("a", LINK_A, 1), 950)
  await rig.during(rig.orchestrator.stopActiveRecording)
  // Taken at the moment the shutdown completes. Reading the traces after the 5000 ms would also
  // pass if the stop finished later than the quit.
  let atExit: unknown
  await rig.during(
    Effect.map(rig.hook.shutdown, () => (atExit = rig.traces())),
    5000,
  )
  expect(atExit).toEqual(AT_REST)
})

test.each<[string, (rig: PipelineRig) => Promise<unknown>]>([
  ["a quit", (rig) => rig.during(rig.hook.shutdown, 2000)],
  [
    "a stop that overtakes a pause",
    async (rig) => {
      // The pause has already asked the SDK to stop, and the confirmation takes 1000 ms. The stop
      // arrives in that gap and must not cut off the sentence still to come.
      await rig.during(rig.orchestrator.pauseActiveRecording)
      await rig.during(rig.orchestrator.stopActiveRecording, 2000)
    },
  ],
])("the sentence that the SDK finishes after %s is delivered", async (_name, stop) => {
  const rig = await makePipelineRig()
  rig.sdk.confirmStopsBy({ afterMs: 1000 })
  await rig.join(call("a", LINK_A, 2), 1500)
  await stop(rig)
  const finals = rig.backend.sessions.get("session-1")!.transcript.filter(({ isFinal }) => isFinal)
  expect(finals.map(({ text }) => text)).toEqual(["a line 0", "a line 1"])
  expect(rig.backend.sent("reportRecordingHealth")).toMatchObject([["session-1", { finalsDelivered: 2 }]])
  expect(rig.traces()).toEqual(AT_REST)
})

test("the quit waits for the health report", async () => {
  const rig = await makePipelineRig()
  rig.backend.slow("reportRecordingHealth", 500)
  await rig.join(call("a", LINK_A))
  const began = rig.now()
  let took = 0
  await rig.during(
    Effect.map(rig.hook.shutdown, () => (took = rig.now() - began)),
    1000,
  )
  // The simulated clock moves only for the delayed report, so the quit takes its 500 ms and no
  // more.
  expect(took).toBe(500)
})

test.each<[string, (rig: PipelineRig) => void]>([
  ["refuses", ({ backend }) => backend.fail("postTranscript", refused(503))],
  ["never answers", ({ backend }) => backend.slow("postTranscript", 3_600_000)],
])("the quit reports the transcript that it could not deliver to a backend that %s", async (_name, breakBackend) => {
  const rig = await makePipelineRig()
  // The backend breaks before the first line has been delivered. Both lines are therefore
  // undelivered at the quit, which gives `finalDropped: 2`.
  await rig.join(call("a", LINK_A, 2), 850)
  breakBackend(rig)
  await rig.advance(2000)
  await rig.during(rig.hook.shutdown, 4000)
  expect(rig.logged("desktop.transcript.buffer.exhausted")).toMatchObject([{ annotations: { finalDropped: 2 } }])
})

test("the quit keeps its time limits while the SDK and the backend hang, and the next launch does the rest", async () => {
  const rig = await makePipelineRig()
  await rig.join(call("a", LINK_A))
  rig.sdk.setFault("stopRecording", "hang")
  rig.sdk.setFault("shutdown", "hang")
  rig.backend.slow("logConsentEvent", 3_600_000)
  const began = rig.now()
  let took = 0
  await rig.during(
    Effect.map(rig.hook.shutdown, () => (took = rig.now() - began)),
    20_000,
  )
  // The drain of the recording and the flush of the outboxes each use up their 3000 ms. The
  // hanging SDK accounts for the 10 000 ms between them.
  expect(took).toBe(3000 + 10_000 + 3000)
  // Each message continues after a semicolon with what happens to the remaining work. Only the
  // part before it is compared.
  expect(rig.logged("shutdown: ").map(({ message }) => message.split(";")[0])).toEqual([
    "shutdown: active-recording drain timed out",
    "shutdown: delivery-buffer flush timed out",
  ])

  // What the timeouts cut short is still in the stores, so a launch with a healthy backend ends
  // the session and empties the audit store.
  rig.backend.heal()
  const next = await makePipelineRig({ after: rig })
  expect(next.traces()).toEqual(AT_REST)
  expect(next.stores.consentAuditStore.value).toEqual([])
})
