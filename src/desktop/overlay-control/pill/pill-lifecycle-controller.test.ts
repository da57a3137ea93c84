import { expect, it } from "vitest"
import { makeTestOverlay, pillPayload } from "../windows/overlay.fixture.ts"
import { makePillLifecycleController } from "./pill-lifecycle-controller.ts"

const setUp = () => {
  const test = makeTestOverlay()
  const pill = makePillLifecycleController(test)
  return {
    ...test,
    pill,
    record: (active: boolean, title: string | null = null) => pill.notifyRecordingChanged(active, title, false, false),
    payloads: () => test.newest().pushed("overlay:pill:show"),
  }
}

it("shows the pill during a recording, unless the main window is shown and the pill isn't set to be always visible", async () => {
  const { advance, pill, record, windows } = setUp()
  pill.notifyMainWindowShownChanged(true)
  record(true)
  expect(windows).toEqual([])
  pill.notifyMainWindowShownChanged(false)
  expect(windows).toMatchObject([{ visible: true }])
  pill.notifyMainWindowShownChanged(true)
  expect(windows).toMatchObject([{ visible: false, destroyed: false }])
  pill.notifyAlwaysVisibleChanged(true)
  expect(windows).toMatchObject([{ visible: true }])

  pill.notifyAlwaysVisibleChanged(false)
  record(false)
  await advance(200)
  expect(windows).toMatchObject([{ destroyed: true }])
})

it("sends the payload again for each change, and only then", () => {
  const { payloads, pill, record } = setUp()
  record(true)
  for (let twice = 0; twice < 2; twice++) {
    pill.notifyRecordingChanged(true, "Demo", false, true)
    pill.notifyPromptInFlightChanged("recap")
    pill.notifyThemeChanged("light")
    pill.notifyPauseResumePendingChanged("resume")
    pill.notifyServerUnreachableChanged(true)
    pill.notifyModeChanged("call_participant")
  }
  expect(payloads()).toHaveLength(7)
  expect(payloads().at(-1)).toEqual(
    pillPayload({
      meetingTitle: "Demo",
      paused: true,
      promptInFlight: "recap",
      theme: "light",
      actionPending: "resume",
      serverUnreachable: true,
      mode: "call_participant",
    }),
  )
})

it("updates a pill whose panel opened while the pill was being shown", async () => {
  const { advance, payloads, pill, record, world } = setUp()
  Object.assign(world, { loadMs: 100, threadId: "t" })
  pill.notifyOnCallActionsEnabledChanged(true)
  record(true)
  record(true, "Demo")
  await advance(200)
  expect(payloads().at(-1)).toMatchObject({ meetingTitle: "Demo", panelOpen: true })
})

it("leaves no pill when the recording ends before its window has loaded", async () => {
  const { advance, alive, record, world } = setUp()
  world.loadMs = 100
  record(true)
  record(false)
  await advance(100)
  expect(alive()).toEqual([])
})

it("tries again at the next change after a failed show", async () => {
  const { advance, alive, logged, record, world } = setUp()
  world.failingLoads = 3
  record(true)
  await advance(2000)
  expect([alive().length, logged("FloatingCallPill show failed").length]).toEqual([0, 1])
  record(true)
  expect(alive()).toHaveLength(1)
})

it("changes the layout of a hidden pill without showing it", () => {
  const { newest, payloads, pill, record } = setUp()
  record(true)
  pill.notifyMainWindowShownChanged(true)
  pill.notifyOnCallActionsEnabledChanged(true)
  expect(newest()).toMatchObject({ visible: false, bounds: { width: 272 } })
  expect(payloads()).toHaveLength(1)
})
