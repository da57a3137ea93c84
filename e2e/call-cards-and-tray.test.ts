import type { Page } from "playwright-core"
import { expect } from "vitest"
import type { OrvoDesktop } from "#contract/bridge/desktop-bridge.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { PromptDispatchPayload, PromptHotkeyPayload } from "#contract/overlay/quick-prompt.ts"
import { MINUTE_MS } from "#local/backend/time.ts"
import { MARA } from "#local/backend/world.ts"
import {
  button,
  conversationIn,
  overlaysOf,
  switchOnCallActions,
  text,
  trayOf,
  troubleIn,
  until,
  untilTranscribed,
} from "./on-a-call.ts"
import { test } from "./orvo.ts"
import { eventually, pathOf } from "./signed-in.ts"

const CONTROL_AND_SHIFT = 10

const bridgeOf = (page: Page) => page.evaluateHandle(() => Reflect.get(window, "orvoDesktop") as OrvoDesktop)

/** Listens on a channel like the web app. The returned function reads the payloads received so far. */
const listenIn = async <Payload>(page: Page, channel: IpcChannel) => {
  const heard = await (
    await bridgeOf(page)
  ).evaluateHandle((bridge, name) => {
    const payloads: Array<unknown> = []
    bridge.on(name, (payload) => void payloads.push(payload))
    return payloads
  }, channel)
  return async () => (await heard.jsonValue()) as ReadonlyArray<Payload>
}

test("a card appears before a meeting, and a click on it joins the meeting and records the call", async ({ orvo }) => {
  const { world } = orvo.backend
  const meetingLink = "https://zoom.us/j/95533344455"
  // Reminders are checked every 15 s from the app's start, for meetings up to 75 s away: the first check finds this.
  const meeting = world.calendar.addMeeting(MARA, { title: "Corvane: pricing", startsInMinutes: 88 / 60, meetingLink })
  const desktop = await orvo.startSignedIn()
  const overlays = overlaysOf(desktop)

  await overlays.see(text("Corvane: pricing"))
  await overlays.see(text("Starts in 1 minute"))
  await overlays.click(button("Join and transcribe"))
  await until(() => orvo.log().includes("Meeting start armed until its call is detected"))
  expect((await desktop.describe()).openedAddresses).toEqual([meetingLink])
  expect(world.calls.recordings).toEqual([])

  const [lobby] = (await desktop.describe()).dialogs
  await desktop.perform({ do: "answer-dialog", dialog: lobby!.id, button: lobby!.buttons.indexOf("Join") })
  const recording = await until(() => world.calls.recordings[0])
  expect(recording.request.calendarEventId).toBe(meeting.id)
  expect(world.threads.all.filter(({ title }) => title === meeting.title)).toMatchObject([{ id: recording.threadId }])
  await eventually(() => world.reports.consentAudit).toMatchObject([{ action: "granted", source: "manual_start" }])
  await eventually(() => pathOf(desktop.mainWindow)).toBe(`/threads/${recording.threadId}`)
  expect(troubleIn(orvo.log())).toEqual([])
})

test("the pill can be dragged, and keeps its position after a restart", async ({ orvo }) => {
  const pill = button("Vessim Freight: pilot review")
  const startInCall = async () => {
    const desktop = await orvo.startSignedIn()
    await desktop.perform({ do: "start-call", script: conversationIn() })
    return desktop
  }
  const first = await startInCall()
  const before = await overlaysOf(first).see(pill)
  await overlaysOf(first).drag((page) => page.getByRole("img", { name: "Orvo" }), { x: -700, y: 250 })
  const after = { ...before, x: before.x - 700, y: before.y + 250 }
  await eventually(() => overlaysOf(first).see(pill)).toEqual(after)
  await trayOf(first).choose(/^Quit Orvo$/)
  expect(await first.exited).toBe(0)

  expect(await overlaysOf(await startInCall()).see(pill)).toEqual(after)
})

test("the tray menu lists the day's meetings, and starts and stops recordings with and without a meeting", async ({
  orvo,
}) => {
  const { world } = orvo.backend
  const minutesToTomorrowNoon = (new Date().setHours(24 + 12, 0, 30) - Date.now()) / MINUTE_MS
  for (const meeting of world.calendar.meetings.slice(1)) world.calendar.removeMeeting(meeting)
  world.calendar.addMeeting(MARA, { title: "Tindral: first call", startsInMinutes: minutesToTomorrowNoon })
  const desktop = await orvo.startSignedIn()
  const tray = trayOf(desktop)
  const idleMenu = [
    "In progress",
    expect.stringMatching(/^▶ Vessim Freight: pilot review — \d.* – \d/),
    // "Up next" if the test runs past midnight.
    expect.stringMatching(/^(Tomorrow|Up next)$/),
    expect.stringMatching(/^Tindral: first call — 12:00/),
    "Start transcribing",
    "Start ad-hoc calls automatically",
    "Open Orvo",
    "Settings",
    "Check for updates",
    "Quit Orvo",
  ]
  await eventually(tray.labels).toEqual(idleMenu)

  await tray.choose(/^Start transcribing$/)
  const ofNoMeeting = await until(() => world.calls.recordings[0])
  await until(() => orvo.log().includes("audio-level stream active"))
  await tray.choose(/^⏹ .* — Recording · <1m$/)
  await until(() => ofNoMeeting.endedAt)
  await eventually(tray.labels).toEqual(idleMenu)

  await desktop.perform({ do: "start-call", script: conversationIn() })
  const unasked = await untilTranscribed(orvo)
  await tray.choose(/^⏹ Vessim Freight: pilot review — Recording · \d.* – \d/)
  await until(() => unasked.endedAt)

  await tray.choose(/^▶ Vessim Freight/)
  const again = await untilTranscribed(orvo)
  expect(again.request.calendarEventId).toBe("event-vessim-freight-pilot-review")
  expect((await desktop.describe()).tray[0]?.toolTip).toBe("Orvo — Listening")
  await tray.choose(/^⏹ Vessim Freight/)
  await until(() => again.endedAt)
  await eventually(tray.labels).toEqual(idleMenu)
  expect((await desktop.describe()).calls.openRecordings).toEqual([])
  expect(troubleIn(orvo.log())).toEqual([])
})

test("a quick prompt on the pill is sent to the web app, and its answer is shown above the call", async ({ orvo }) => {
  const { world } = orvo.backend
  // Long enough for the first prompt to be still running when the second is sent.
  world.companion.switches.actionMs = 3000
  const desktop = await orvo.startSignedIn()
  const overlays = overlaysOf(desktop)
  const dispatched = await listenIn<PromptDispatchPayload>(desktop.mainWindow, IpcChannel.PromptDispatch)
  await desktop.perform({ do: "start-call", script: conversationIn() })
  const { id: sessionId, threadId } = await untilTranscribed(orvo)
  await until(() => pathOf(desktop.mainWindow) === `/threads/${threadId}`)

  await overlays.click(button("Catch me up"))
  await until(async () => (await dispatched())[0])
  await overlays.click(button("What should I say?"))
  const thread = world.threads.all.find(({ id }) => id === threadId)!
  const { content: body } = await until(() => thread.messages[0])
  await overlays.see(text("The call so far:"))
  expect(body).toContain("Ada Vessim says")
  expect(await dispatched(), "one at a time").toMatchObject([{ prompt: "recap", sessionId, threadId }])

  await overlays.click(button("Copy"))
  await eventually(async () => (await desktop.describe()).clipboard).toBe(body)
})

test("during a call, the shortcuts for prompts go to the page that is visible", async ({ orvo }) => {
  const desktop = await orvo.startSignedIn()
  const shortcuts = async () => (await desktop.describe()).shortcuts
  const press = (key: string) =>
    desktop.perform({
      do: "key",
      type: "keyDown",
      key,
      code: `Key${key}`,
      keyCode: key.charCodeAt(0),
      modifiers: CONTROL_AND_SHIFT,
    })

  await desktop.perform({ do: "start-call", script: conversationIn() })
  const { threadId } = await untilTranscribed(orvo)
  expect(await shortcuts()).toEqual([])
  await switchOnCallActions(orvo, desktop)
  const panel = await until(() => desktop.pagesAt(`orvo://desktop/panel/${threadId}`)[0])
  await panel.getByRole("main").waitFor()
  const inPanel = await listenIn<PromptHotkeyPayload>(panel, IpcChannel.PromptHotkey)
  const inMainWindow = await listenIn<PromptHotkeyPayload>(desktop.mainWindow, IpcChannel.PromptHotkey)

  const mainWindow = (await desktop.describe()).windows.find(({ framed }) => framed)!
  await desktop.perform({ do: "focus-window", window: mainWindow.id })
  await press("R")
  await desktop.perform({ do: "close-window", window: mainWindow.id })
  await press("S")
  await eventually(inPanel).toEqual([{ promptKey: "tell-me-what-to-say", threadId }])
  await eventually(inMainWindow).toEqual([{ promptKey: "what-next", threadId }])

  await overlaysOf(desktop).click(button("Stop recording"))
  await eventually(shortcuts).toEqual([])
})
