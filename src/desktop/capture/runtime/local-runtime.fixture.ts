import { Effect } from "effect"
import type { Platform } from "#contract/capture/permissions.ts"
import { makeLocalPort, makeMachine } from "../permissions/local-permissions.fixture.ts"
import { makePermissionService } from "../permissions/permission-service.ts"
import { collect, makeLocalSdk } from "../sdk/local-sdk.fixture.ts"
import { makeRecallMeetingDetector } from "../sdk/recall-meeting-detector.ts"
import { makeRecordingRuntime } from "./recording-runtime.ts"

/** The runtime with the app's real SDK adapter, detector and permissions. `told` records its other calls. */
export const makeLocalRuntime = async (platform: Platform = "darwin", machine = makeMachine(true)) => {
  const local = makeLocalSdk()
  const permissions = makePermissionService({ ...local, port: makeLocalPort(local, platform, machine) })
  // The runtime reads the permission gates as soon as it is made, so the service must have started
  // by then.
  await local.run(permissions.start)
  const detector = makeRecallMeetingDetector(local)
  const told: Array<string> = []
  const tell = (what: string) => () => void told.push(what)
  // An object and not a plain boolean, so that tests can change it after the runtime is made.
  const call = { recording: false }
  const runtime = makeRecordingRuntime({
    recallSdk: local.recallSdk,
    recallApiUrl: "https://sdk.example",
    permissions,
    tray: { setState: (state) => told.push(`tray ${state}`) },
    detector,
    orchestrator: {
      start: tell("listen"),
      stop: tell("stop listening"),
      isRecording: () => call.recording,
      // Left out of `told`, because these calls would clutter the exact lists that tests compare.
      decideAgain: () => {},
      noteAwake: () => {},
      stopForRevokedPermission: (permission) => Effect.sync(tell(`revoked ${permission}`)),
      endActiveRecordingForRuntimeExit: Effect.sync(tell("end recording")),
    },
    bindings: { endForRuntimeExit: tell("end capture") },
    health: { noteRuntimeExit: tell("note exit") },
    runFork: local.runFork,
    monotonicNowMs: local.now,
  })
  let calls = 0
  return {
    ...local,
    call,
    machine,
    runtime,
    told,
    episodes: collect(runtime.onRuntimeExitEpisode),
    /** Whether a call that begins now is detected. */
    detects: () => {
      // A new id for each call keeps a window left from an earlier one from counting as detected.
      const id = `call-${++calls}`
      local.openCall(id)
      const noticed = detector.openWindows()?.some((window) => window.id === id) ?? false
      // Ends the call again, so that asking leaves no open call behind for the rest of the test.
      local.control.endCall(id)
      return noticed
    },
  }
}

/** The same after the app's start and a sign-in, with `told` emptied. */
export const makeDetectingRuntime = async () => {
  const world = await makeLocalRuntime()
  world.runtime.start()
  await world.resultOf(world.runtime.ensureRecordingRuntime)
  world.told.length = 0
  return world
}
