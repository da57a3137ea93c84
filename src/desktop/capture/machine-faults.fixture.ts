import { call, type PipelineRig } from "./pipeline/pipeline.fixture.ts"

const reportAgain = ({ sdk }: PipelineRig) => {
  for (const window of sdk.callWindows()) sdk.emit("meeting-detected", { window })
}

const HANGING = ["init", "listDevices", "prepareDesktopAudioRecording", "startRecording", "stopRecording"] as const

/** Faults of the computer, the recording SDK and the meeting app. `healMachine` ends all that last. */
export const MACHINE_FAULTS: Readonly<Record<string, (rig: PipelineRig, windowId: string) => unknown>> = {
  "the sidecar exits": ({ sdk }) => sdk.exit(0),
  "the sidecar crashes": ({ sdk }) => sdk.exit(1, "SIGSEGV"),
  "the sidecar crashes and comes back": (rig) => {
    rig.sdk.exit(1, "SIGSEGV")
    rig.sdk.restartSidecar()
    reportAgain(rig)
  },
  "the SDK hangs": ({ sdk }) => {
    for (const name of HANGING) sdk.setFault(name, "hang")
  },
  "a start hangs": ({ sdk }) => sdk.setFault("startRecording", "hang"),
  "a start fails": ({ sdk }) => sdk.setFault("startRecording", { refuse: "busy", once: true }),
  "the start is confirmed late": ({ sdk }) => sdk.confirmStartsBy({ afterMs: 1500 }),
  "the start is confirmed too late": ({ sdk }) => sdk.confirmStartsBy({ afterMs: 16_000 }),
  "the stop is confirmed late": ({ sdk }) => sdk.confirmStopsBy({ afterMs: 1500 }),
  "the stop is confirmed after the upload": ({ sdk }) => sdk.confirmStopsBy({ afterMs: 90_000 }),
  "the stop is never confirmed": ({ sdk }) => sdk.confirmStopsBy("never"),
  "the stop is refused": ({ sdk }) => sdk.setFault("stopRecording", { refuse: "busy" }),
  "the recording breaks off": ({ sdk }, windowId) => sdk.endRecordingUnasked(windowId),
  "the machine sleeps": ({ orchestrator, runFork }) => runFork(orchestrator.endActiveRecordingForSuspend),
  "the machine sleeps and wakes up": async (rig) => {
    await rig.during(rig.orchestrator.endActiveRecordingForSuspend, 1500)
    rig.rearmRecordingRuntime()
  },
  "the microphone is taken away": ({ denied }) => denied.add("microphone"),
  "the microphone is given back": ({ denied }) => denied.clear(),
  "the settings can't be read": ({ backend }) => backend.slow("getDesktopSettings", 8000),
  "the link is corrected": ({ sdk }, windowId) =>
    sdk.emit("meeting-updated", { window: { ...call(windowId, "https://zoom.us/j/95599998888").window } }),
  "a second window opens": ({ sdk }, windowId) => {
    const window = sdk.callWindows().find(({ id }) => id === windowId)
    if (window) sdk.startCall({ window: { ...window, id: `${windowId} again` }, steps: [], endsAt: 86_400_000 })
  },
  "the second window closes": ({ sdk }, windowId) => sdk.endCall(`${windowId} again`),
}

export const healMachine = ({ denied, rearmRecordingRuntime, sdk }: PipelineRig): void => {
  for (const name of HANGING) sdk.setFault(name, null)
  sdk.confirmStartsBy("at-once")
  sdk.confirmStopsBy("at-once")
  denied.clear()
  rearmRecordingRuntime()
}
