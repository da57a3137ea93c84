import { expect, test } from "vitest"
import { makeReadyRig, type RuntimeRig } from "./runtime.fixture.ts"

const healthLines = ({ logged }: RuntimeRig) =>
  logged("desktop-shell: ").map(({ annotations, level, message }) => [level, message, annotations["recordingId"]])

const tellAudio = ({ sdk }: RuntimeRig, capturing: boolean) =>
  sdk.emit("media-capture-status", { window: { id: "w" }, type: "audio", capturing })

test("a stream that stops is an error and an event while recording, and neither during a pause", async () => {
  const rig = await makeReadyRig()
  await rig.joinCall()
  await rig.advance(200)
  expect(healthLines(rig)).toContainEqual(["Info", expect.stringMatching("audio-level stream active"), "recording-1"])

  rig.logs.length = 0
  tellAudio(rig, true)
  tellAudio(rig, false)
  rig.sdk.emit("permission-status", { permission: "system-audio", status: "not_requested" })
  await rig.clickPill("pause")
  tellAudio(rig, false)
  expect(healthLines(rig)).toEqual([
    ["Info", expect.stringMatching("reports capture active"), "recording-1"],
    ["Error", expect.stringMatching("capture STOPPED mid-session"), "recording-1"],
    ["Info", expect.stringMatching("has not yet reported capture state"), "recording-1"],
    ["Info", expect.stringMatching("with no active session"), null],
  ])
  expect(rig.tracked("desktop.capture.health.stopped")).toMatchObject([
    { media: "audio", os: "linux", sessionId: "recording-1" },
  ])
})

test("the end of a recording logs that it was silent, and how many changes of a flapping stream were left out", async () => {
  const rig = await makeReadyRig()
  await rig.joinCall()
  for (let flap = 0; flap < 60; flap++) tellAudio(rig, flap % 2 === 0)
  await rig.clickPill("stop")
  expect(healthLines(rig).filter(([level]) => level === "Warn")).toEqual([
    ["Warn", expect.stringMatching("capture-health log cap reached"), "recording-1"],
    ["Warn", expect.stringMatching("zero audio-level samples"), "recording-1"],
  ])
})

test("an SDK fault is logged, and the first three crashes are sent to analytics", async () => {
  const rig = await makeReadyRig()
  rig.sdk.emit("error", { type: "process", window: { id: "w" } })
  expect(rig.logged("reported an SDK fault")).toMatchObject([
    { level: "Error", annotations: { sdkErrorType: "process", windowId: "w", platform: "linux" } },
  ])

  for (let crash = 0; crash < 4; crash++) {
    rig.sdk.exit(1, "SIGKILL")
    rig.sdk.restartSidecar()
    await rig.advance(40_000)
  }
  const exit = { clean: false, signal: "SIGKILL", uptime: "under_1m", recoveredBy: "sdk", os: "linux" }
  expect(rig.tracked("desktop.recording.runtime.exited")).toEqual([exit, exit, exit])
  expect(rig.logged("breadcrumb budget spent")).toMatchObject([{ annotations: { suppressed: 1 } }])
})
