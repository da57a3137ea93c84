import { Effect } from "effect"
import { expect, test } from "vitest"
import { call, LINK_A, LINK_B } from "../capture/pipeline/pipeline.fixture.ts"
import { makeReadyRig, type RuntimeRig } from "./runtime.fixture.ts"

type Change = (rig: Rig) => unknown

const makeRig = async () => {
  const system = { microphone: "granted" as "granted" | "denied" }
  const rig = await makeReadyRig({
    platform: "win32",
    systemPreferences: {
      microphoneStatus: () => system.microphone,
      askForMicrophone: Effect.succeed(true),
      isScreenRecordingGranted: () => true,
      askForScreenRecording: Effect.void,
      isAccessibilityTrusted: () => true,
    },
  })
  return { ...rig, system }
}
type Rig = RuntimeRig & Pick<Awaited<ReturnType<typeof makeRig>>, "system">

const sessionEnds: Change = (rig) => {
  rig.identity.reply(Response.json({ error: "invalid_grant" }, { status: 403 }))
  return rig.settled(rig.run(rig.session.requestToken({ forceRefresh: true })))
}
const userSignsOut: Change = (rig) => rig.signOut()
const microphoneIsDenied: Change = (rig) => (rig.system.microphone = "denied")
const versionIsRejected: Change = (rig) => (rig.server.intercept = () => Response.json({}, { status: 426 }))
const botRecords: Change = (rig) => {
  rig.server.settings = { ...rig.server.settings, recordingMode: "call_participant" }
  return rig.tell("settings:changed")
}
const meetingIsNotRecorded: Change = (rig) =>
  (rig.server.resolution = { _tag: "matched", calendarEventId: "a", perMeetingOverride: "do_not_record" })
const userOnlyJoins: Change = ({ callIntents, now }) =>
  callIntents.set(
    { calendarEventId: "a", meetingLink: LINK_A, seriesId: null },
    { kind: "declined", offered: "local_recording" },
    now() + 60_000,
  )
const userStops: Change = async (rig) => {
  await rig.joinCall()
  await rig.tell("recording:stop")
  rig.sdk.endCall("w")
}

test.each<[string | undefined, string, ReadonlyArray<Change>]>([
  ["Sign in to start transcribing.", "the session has ended by itself", [sessionEnds]],
  ["Update Orvo to start transcribing.", "the backend rejects the app's version", [versionIsRejected]],
  ["Orvo needs microphone access.", "the microphone's permission has gone", [microphoneIsDenied]],
  [undefined, "the user has signed out", [microphoneIsDenied, userSignsOut]],
  [undefined, "the bot records the user's calls", [botRecords, sessionEnds]],
  [undefined, "the meeting is set to Don't record", [meetingIsNotRecorded, microphoneIsDenied]],
  [undefined, "the user has chosen Join call", [userOnlyJoins, microphoneIsDenied]],
  [undefined, "the user has stopped its recording before", [userStops, microphoneIsDenied]],
])("a call begins: the notice is %j when %s", async (body, _when, changes) => {
  const rig = await makeRig()
  for (const change of changes) await change(rig)
  await rig.advance(6000)
  await rig.joinCall()
  await rig.advance(5500)
  expect([rig.sdk.openRecordings(), rig.shownToast()?.body]).toEqual([[], body])
})

test("the notice comes once for each call, and not for one whose recording ends", async () => {
  const rig = await makeRig()
  const notices = async () => {
    const seen = new Set<unknown>()
    for (let second = 0; second < 20; second++) {
      await rig.advance(1000)
      if (rig.shownToast()?.title === "Couldn't start transcribing") seen.add(rig.overlays.toast())
    }
    return seen.size
  }
  await rig.joinCall()
  await rig.advance(6000)
  microphoneIsDenied(rig)
  expect(await notices()).toBe(0)
  rig.sdk.startCall(call("next", LINK_B))
  expect(await notices()).toBe(1)
  rig.sdk.startCall(call("second-window", null))
  rig.sdk.emit("meeting-updated", { window: call("second-window", LINK_B).window })
  expect(await notices()).toBe(0)
  rig.sdk.endCall("second-window")
  rig.sdk.endCall("next")
  rig.sdk.startCall(call("other-window", null))
  expect(await notices()).toBe(0)
  rig.sdk.endCall("other-window")
  expect(await notices()).toBe(0)
  rig.sdk.endCall("w")
  await rig.advance(3000)
  rig.sdk.startCall(call("w", null))
  expect(await notices()).toBe(1)
})
