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
  /** The finals that each capture gave out until its call's end; a capture is known by its start, as a resume keeps that. */
  const heard = new Map<Date, { readonly lines: Array<string>; isOver: boolean }>()
  const heardOfLatestCapture = () => {
    const startedAt = rig.screen.captureStates.at(-1)?.startedAt
    if (startedAt && !heard.has(startedAt)) heard.set(startedAt, { lines: [], isOver: false })
    const capture = startedAt && heard.get(startedAt)
    return capture?.isOver === false ? capture : undefined
  }
  const rig: PipelineRig = await makePipelineRig({
    reportRecordingStopped: ({ sessionId }) => {
      const capture = heardOfLatestCapture()
      if (capture) capture.isOver = true
      // A call that ends before it has a session has no record at the backend; the user is told so instead.
      if (sessionId === null) capture?.lines.splice(0)
    },
  })
  rig.onTranscript(({ isFinal, text }) => isFinal && heardOfLatestCapture()?.lines.push(text))
  const { backend, sdk } = rig
  const faults = Object.keys(FAULTS)
  const checked = new Set<string>()
  let story: Array<string> = []
  onTestFailed(() => console.error(story.join("\n")))
  const seen = { delivered: 0, lost: 0 }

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
      const capture = rig.screen.captureStates.find((state) => state.activeBackendSessionId === sessionId)
      const spoken = (capture && heard.get(capture.startedAt)?.lines) ?? []
      const arrived = transcript.filter(({ isFinal }) => isFinal).map(({ text }) => text)
      const health = backend.sent("reportRecordingHealth").find(([id]) => id === sessionId)?.[1]
      const lost = health?.finalsLost ?? 0
      expect({
        inOrder: arrived,
        accountedFor: arrived.length + lost,
        reportedAsDelivered: health?.finalsDelivered ?? 0,
      }).toEqual({
        inOrder: spoken.filter((text) => arrived.includes(text)),
        accountedFor: spoken.length,
        reportedAsDelivered: arrived.length,
      })
      seen.delivered += arrived.length
      seen.lost += lost
    }
    for (const list of [rig.screen.captureStates, rig.logs, backend.requests]) list.length = 0
  }

  // The run must have met both ends, or it has shown nothing.
  expect(seen.delivered).toBeGreaterThan(50)
  expect(seen.lost).toBeGreaterThan(0)
}, 60_000)
