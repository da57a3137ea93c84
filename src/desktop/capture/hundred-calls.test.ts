import { expect, onTestFailed, test } from "vitest"
import { refused } from "./pipeline/backend.fixture.ts"
import { AT_REST, call, makePipelineRig, type PipelineRig } from "./pipeline/pipeline.fixture.ts"

/** `ORVO_TEST_SEED=… npm test` plays a failed run again. */
const seed = Number(process.env["ORVO_TEST_SEED"] ?? Math.floor(Math.random() * 2 ** 31))

const makeDice = (state: number) => (sides: number) => {
  state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
  return Math.floor((state / 2 ** 32) * sides)
}

type Fault = (rig: PipelineRig, windowId: string) => unknown

const FAULTS: Readonly<Record<string, Fault>> = {
  "the backend is down": ({ backend }) => {
    for (const name of ["postTranscript", "endDesktopSession", "logConsentEvent"] as const)
      backend.fail(name, refused(503))
  },
  "a few posts fail": ({ backend }) => backend.fail("postTranscript", refused(null), 3),
  "posts are slow": ({ backend }) => backend.slow("postTranscript", 2500),
  "a proxy answers 404": ({ backend }) => backend.fail("postTranscript", refused(404)),
  "the backend ends the session": ({ backend }) => backend.sessions.forEach((session) => (session.status = "ended")),
  "the session comes late": ({ backend }) => backend.slow("createDesktopSession", 2500),
  "no session comes": ({ backend }) => backend.fail("createDesktopSession", refused(500)),
  "live suggestions are slow": ({ backend }) => backend.slow("startWhisperSession", 4000),
  "no upload token comes": ({ backend }) => backend.fail("mintSdkUploadToken", refused(502), 1),
  "all is well again": ({ backend }) => backend.heal(),
  "the start is confirmed late": ({ sdk }) => sdk.confirmStartsBy({ afterMs: 1500 }),
  "the start is confirmed too late": ({ sdk }) => sdk.confirmStartsBy({ afterMs: 16_000 }),
  "the stop is confirmed late": ({ sdk }) => sdk.confirmStopsBy({ afterMs: 1500 }),
  "the stop is never confirmed": ({ sdk }) => sdk.confirmStopsBy("never"),
  "the stop is refused": ({ sdk }) => sdk.setFault("stopRecording", { refuse: "busy" }),
  "the recording breaks off": ({ sdk }, windowId) => sdk.endRecordingUnasked(windowId),
  "the sidecar crashes": ({ sdk }) => sdk.exit(1, "SIGSEGV"),
  "the user stops": ({ orchestrator, runFork }) => runFork(orchestrator.stopActiveRecording),
  "the user pauses": ({ during, orchestrator }) => during(orchestrator.pauseActiveRecording, 0),
  "the user resumes": ({ during, orchestrator }) => during(orchestrator.resumeActiveRecording, 0),
  "the user pauses and resumes": async ({ during, orchestrator }) => {
    await during(orchestrator.pauseActiveRecording, 0)
    await during(orchestrator.resumeActiveRecording, 0)
  },
  "the user starts by hand": ({ during, orchestrator }) =>
    during(orchestrator.startManual({ startContext: { kind: "home" } }), 0),
  "the machine sleeps": ({ orchestrator, runFork }) => runFork(orchestrator.endActiveRecordingForSuspend),
}

test(`a hundred calls in a row lose nothing silently and leave nothing open (seed ${seed})`, async () => {
  const roll = makeDice(seed)
  const announcedAsEnded = new Set<string | null>()
  const rig = await makePipelineRig({ reportRecordingStopped: ({ sessionId }) => void announcedAsEnded.add(sessionId) })
  const { backend, sdk } = rig
  const faults = Object.keys(FAULTS)
  const checked = new Set<string>()
  let story: Array<string> = []
  onTestFailed(() => console.error(story.join("\n")))
  const seen = { delivered: 0, lost: 0 }

  /** The finals that the capture gave out, by the capture's start, which stays the same over a resume. */
  const heard: Array<{ readonly capture: Date | undefined; readonly text: string }> = []
  rig.onTranscript(({ isFinal, text }) => {
    const capture = rig.currentCaptureSession()
    // A capture that refuses to stop goes on hearing after its call's end; that is no part of the call.
    if (isFinal && !announcedAsEnded.has(capture?.activeBackendSessionId ?? ""))
      heard.push({ capture: capture?.startedAt, text })
  })

  for (let number = 1; number <= 100; number++) {
    const windowId = `call-${number}`
    story = [`seed ${seed}, ${windowId}`]
    const strike = async (name = faults[roll(faults.length)]!) => {
      story.push(`${name} at ${rig.now() % 100_000}`)
      await FAULTS[name]!(rig, windowId)
    }

    // Some outages are certain, so that every run has losses to account for.
    await strike(number % 10 === 0 ? "the backend is down" : undefined)
    await rig.join(call(windowId, `https://zoom.us/j/9551234${1000 + number}`, 6), 0)
    for (let count = roll(4); count > 0; count--) await rig.advance(roll(2500)).then(() => strike())
    await rig.advance(1000 + roll(2000))
    sdk.endCall(windowId, { keepRecording: roll(4) > 0 })
    await rig.advance(roll(14_000))

    backend.heal()
    sdk.setFault("stopRecording", null)
    sdk.confirmStartsBy("at-once")
    sdk.confirmStopsBy("at-once")
    await rig.advance(90_000)
    rig.rearmRecordingRuntime()
    await rig.advance(10_000)
    expect(rig.traces()).toEqual(AT_REST)

    for (const [sessionId, { transcript }] of backend.sessions) {
      if (checked.has(sessionId)) continue
      checked.add(sessionId)
      const segments = rig.screen.captureStates.filter((state) => state.activeBackendSessionId === sessionId)
      const spoken = heard.filter(({ capture }) => segments.some(({ startedAt }) => startedAt === capture))
      const arrived = transcript.filter(({ isFinal }) => isFinal).map(({ text }) => text)
      const health = backend.sent("reportRecordingHealth").find(([id]) => id === sessionId)?.[1]
      const lost = health?.finalsLost ?? 0
      expect({
        inOrder: arrived,
        accountedFor: arrived.length + lost,
        reportedAsDelivered: health?.finalsDelivered ?? 0,
      }).toEqual({
        inOrder: spoken.map(({ text }) => text).filter((text) => arrived.includes(text)),
        accountedFor: spoken.length,
        reportedAsDelivered: arrived.length,
      })
      seen.delivered += arrived.length
      seen.lost += lost
    }

    // What was heard and belongs to no session at all, the user has been told of.
    const withSession = new Set(
      rig.screen.captureStates.flatMap((state) => (state.activeBackendSessionId ? [state.startedAt] : [])),
    )
    const isUnsaved = heard.some(({ capture }) => capture === undefined || !withSession.has(capture))
    const wasTold = rig.screen.toasts.includes("Call ended: No transcript was saved.")
    expect(isUnsaved && !wasTold).toBe(false)
    for (const list of [heard, rig.screen.toasts, rig.screen.captureStates, rig.logs, backend.requests]) list.length = 0
  }

  // The run must have met both ends, or it has shown nothing.
  expect(seen.delivered).toBeGreaterThan(50)
  expect(seen.lost).toBeGreaterThan(0)
}, 60_000)
