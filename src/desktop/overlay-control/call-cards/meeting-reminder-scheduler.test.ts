import { expect, it } from "vitest"
import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import { HOUR, meetingAt, MINUTE, OTHER_ROOM, ROOM, SECOND } from "../meetings.fixture.ts"
import { startTestReminders } from "./reminders.fixture.ts"

const FIRST_TICK = 15 * SECOND
const seconds = (times: ReadonlyArray<number>) => times.map((ms) => ms / SECOND)
const mode = (effectiveMode: PerMeetingMode) => [
  { calendarEventId: "a", effectiveMode, botAutoJoins: false, botAvailable: true },
]

it("shows the card after a read in its time window, reports the offer, and dismisses the card at the start", async () => {
  const { advance, assistRegistry, attempts, calendar, overlay, user, windows } = startTestReminders([
    meetingAt("a", 4 * MINUTE),
  ])
  await advance(164 * SECOND)
  expect(windows).toEqual([])
  user.meetings = [meetingAt("a", 4 * MINUTE, { title: "Renamed" })]
  await advance(SECOND)
  expect(overlay.currentCallCard()).toMatchObject({ title: "Renamed", subtitle: "Starts in 1 minute" })
  expect(attempts).toEqual([["assist", "meeting_reminder", "call_card"]])
  expect(assistRegistry.takeForSession(ROOM)).toMatchObject({ assistId: "assist" })

  await advance(75 * SECOND)
  expect([overlay.currentCallCard(), windows.length, seconds(calendar.calls)]).toEqual([null, 1, [15, 165]])
})

it.each([
  [0, 0],
  [1, 1],
])("for a meeting that is first read %d seconds ahead, shows %d cards", async (lead, cards) => {
  const { advance, preferences, windows } = startTestReminders([meetingAt("a", FIRST_TICK + lead * SECOND)])
  await advance(HOUR)
  expect([windows.length, preferences.calls.length]).toEqual([cards, cards])
})

it("shows no card at the midnight that begins a holiday", async () => {
  const holiday = meetingAt("a", 4 * MINUTE, { isAllDay: true, meetingLink: null })
  const { advance, windows } = startTestReminders([holiday])
  await advance(HOUR)
  expect(windows).toEqual([])
})

it("shows no card for a meeting that was cancelled since the last read", async () => {
  const { advance, user, windows } = startTestReminders([meetingAt("a", 4 * MINUTE)])
  await advance(MINUTE)
  user.meetings = []
  await advance(HOUR)
  expect(windows).toEqual([])
})

it("shows another card for a meeting that was postponed after its first", async () => {
  const { advance, overlay, reminders, user, windows } = startTestReminders([meetingAt("a", MINUTE)])
  await advance(FIRST_TICK)
  user.meetings = [meetingAt("a", 11 * MINUTE)]
  await advance(10 * MINUTE)
  expect([windows.length, overlay.currentCallCard()?.calendarEventId]).toEqual([2, "a"])
  expect(reminders.meetingFor("a")).toEqual(user.meetings[0])
})

it("keeps the card of a meeting that was postponed by a minute until its new start", async () => {
  const { advance, overlay, reminders, user } = startTestReminders([meetingAt("a", 75 * SECOND)])
  await advance(FIRST_TICK)
  user.meetings = [meetingAt("a", 130 * SECOND)]
  reminders.notifyCalendarChanged()
  await advance(114 * SECOND)
  expect(overlay.currentCallCard()?.calendarEventId).toBe("a")
  await advance(SECOND)
  expect(overlay.currentCallCard()).toBeNull()
})

it.each([
  { change: "cancelled", meetings: [] },
  { change: "postponed", meetings: [meetingAt("a", HOUR)] },
])("takes down the card of a meeting that was $change", async ({ meetings }) => {
  const { advance, overlay, reminders, user } = startTestReminders([meetingAt("a", 75 * SECOND)])
  await advance(FIRST_TICK)
  expect(overlay.currentCallCard()).toMatchObject({ meetingLink: ROOM })
  await advance(35 * SECOND)
  user.meetings = meetings
  reminders.notifyCalendarChanged()
  await advance(15 * SECOND)
  expect(overlay.currentCallCard()).toBeNull()
})

it.each([
  { answer: "waits for an answer", others: [], isClosed: false, links: [OTHER_ROOM] },
  { answer: "waits behind another", others: [meetingAt("b", 75 * SECOND)], isClosed: false, links: [OTHER_ROOM] },
  { answer: "was closed", others: [], isClosed: true, links: [] },
])("when a meeting gets another link and its card $answer, the new cards lead to $links", async (test) => {
  const { advance, overlay, reminders, user } = startTestReminders([meetingAt("a", 75 * SECOND), ...test.others])
  await advance(FIRST_TICK)
  if (test.isClosed) overlay.dismiss()
  user.meetings = [meetingAt("a", 75 * SECOND, { meetingLink: OTHER_ROOM }), ...test.others]
  reminders.notifyCalendarChanged()
  await advance(FIRST_TICK)
  expect([overlay.currentCallCard() ?? []].flat().map(({ meetingLink }) => meetingLink)).toEqual(test.links)
})

it("shows no other card for a meeting that gets another link once it isn't to be recorded", async () => {
  const { advance, overlay, reminders, user } = startTestReminders([meetingAt("a", 75 * SECOND)])
  await advance(FIRST_TICK)
  user.meetings = [meetingAt("a", 75 * SECOND, { meetingLink: OTHER_ROOM })]
  user.preferences = mode("do_not_record")
  reminders.notifyCalendarChanged()
  await advance(FIRST_TICK)
  expect(overlay.currentCallCard()).toBeNull()
})

it("shows no card of a calendar that was disconnected since the last read", async () => {
  const { advance, calendar, windows } = startTestReminders([meetingAt("a", 4 * MINUTE)])
  await advance(FIRST_TICK)
  Object.assign(calendar, { failing: true, errorTag: "CalendarNotConnected" })
  await advance(HOUR)
  expect(windows).toEqual([])
})

it.each([
  { when: "during a read", addedAt: FIRST_TICK },
  { when: "between two reads", addedAt: MINUTE },
])("shows a card for a meeting that was added shortly before its start, $when", async ({ addedAt }) => {
  const { advance, calendar, reminders, user, windows } = startTestReminders([])
  calendar.delayMs = SECOND
  await advance(addedAt)
  user.meetings = [meetingAt("a", 3 * MINUTE)]
  reminders.notifyCalendarChanged()
  await advance(2 * MINUTE)
  expect(windows).toHaveLength(1)
})

it("knows a card's meeting for half an hour, the last card's for longer, and none after the session", async () => {
  const { advance, overlay, reminders, user } = startTestReminders(["a", "b"].map((id) => meetingAt(id, MINUTE)))
  const known = () => ["a", "b", "c"].filter((id) => reminders.meetingFor(id)?.id === id)
  await advance(FIRST_TICK)
  expect([overlay.currentCallCard()?.calendarEventId, known()]).toEqual(["b", ["a", "b"]])
  await advance(40 * MINUTE)
  expect(known()).toEqual(["b"])
  user.epoch++
  expect(known()).toEqual([])
})

it("doesn't reconsider a meeting that got no card", async () => {
  const { advance, logged, reminders, user, windows } = startTestReminders([meetingAt("a", 90 * SECOND)])
  user.engaged = true
  await advance(FIRST_TICK)
  user.engaged = false
  await advance(MINUTE)
  expect([windows, reminders.meetingFor("a")]).toEqual([[], null])
  expect(logged("meeting gets no call card")).toMatchObject([{ annotations: { reason: "already_recording" } }])
})

it("uses the last record while preferences are too slow, and logs that once", async () => {
  const { advance, attempts, logged, overlay, preferences, user } = startTestReminders([
    meetingAt("a", 8 * MINUTE),
    meetingAt("b", 15 * MINUTE),
  ])
  user.preferences = mode("call_participant")
  await advance(FIRST_TICK)
  user.preferences = mode("do_not_record")
  preferences.delayMs = 4 * SECOND
  await advance(7 * MINUTE)
  expect([overlay.currentCallCard()?.actions, attempts]).toEqual([["join_and_add_orvo", "join_call"], []])
  expect([preferences.calls.length, logged("call preference read failed").length]).toEqual([3, 1])

  preferences.delayMs = 0
  await advance(10 * MINUTE)
  expect(logged("call preference read recovered")).toHaveLength(1)
})

it.each([
  { trouble: "fails", failing: true, delayMs: 0, shownAt: 165 },
  { trouble: "hangs", failing: false, delayMs: HOUR, shownAt: 175 },
])("takes the last known calendar when its read $trouble as the card is due", async (test) => {
  const { advance, calendar, overlay } = startTestReminders([meetingAt("a", 4 * MINUTE)])
  await advance(FIRST_TICK)
  Object.assign(calendar, test)
  await advance(test.shownAt * SECOND - FIRST_TICK - 1)
  expect(overlay.currentCallCard()).toBeNull()
  await advance(1)
  expect(overlay.currentCallCard()?.calendarEventId).toBe("a")
})

it("shows a card at once when the computer wakes up before a meeting, and none that has begun", async () => {
  const meetings = [meetingAt("a", MINUTE), meetingAt("b", 8 * HOUR)]
  const { advance, calendar, overlay, reminders, user } = startTestReminders(meetings)
  await advance(FIRST_TICK)
  expect(overlay.currentCallCard()?.calendarEventId).toBe("a")
  user.clockOffset = 8 * HOUR - FIRST_TICK - 10 * SECOND
  calendar.failing = true
  reminders.pollNow()
  await advance(SECOND)
  expect(overlay.currentCallCard()).toMatchObject({ calendarEventId: "b", subtitle: "Starts in 1 minute" })
  await advance(9 * SECOND)
  expect(overlay.currentCallCard()).toBeNull()
})

it("backs off from a failing calendar, and again from the start after a read has succeeded", async () => {
  const { advance, calendar } = startTestReminders([])
  const waits = () => seconds(calendar.calls.slice(1).map((at, index) => at - calendar.calls[index]!))
  calendar.failing = true
  await advance(18 * MINUTE)
  expect(waits()).toEqual([15, 30, 60, 120, 240, 300, 300])
  calendar.failing = false
  await advance(5 * MINUTE)
  calendar.failing = true
  await advance(6 * MINUTE)
  expect(waits().slice(7)).toEqual([300, 300, 15, 30])
})

it("reads for a known meeting's card in spite of the backoff", async () => {
  const { advance, calendar, windows } = startTestReminders([meetingAt("a", 9 * MINUTE)])
  await advance(FIRST_TICK)
  calendar.failing = true
  await advance(7 * MINUTE)
  calendar.failing = false
  await advance(30 * SECOND)
  expect([seconds(calendar.calls), windows.length]).toEqual([[15, 315, 330, 360, 420, 465], 1])
})

it("reads again when the clock was set back", async () => {
  const { advance, calendar, user } = startTestReminders([])
  await advance(FIRST_TICK)
  user.clockOffset = -HOUR
  await advance(MINUTE)
  expect(seconds(calendar.calls)).toEqual([15, 30])
})

it("skips ticks during a read, drops the read of an ended session and starts the next one with empty state", async () => {
  const { advance, calendar, callPreferenceCache, user, windows } = startTestReminders([meetingAt("a", 90 * SECOND)])
  callPreferenceCache.remember(mode("notetaker"))
  calendar.delayMs = 20 * SECOND
  await advance(31 * SECOND)
  Object.assign(user, { epoch: 1, meetings: [] })
  await advance(MINUTE)
  expect([seconds(calendar.calls), windows, callPreferenceCache.lastKnown("a")]).toEqual([[15, 35], [], null])
})

it("shows no card whose window loads after a sign-out, and reads nothing while signed out", async () => {
  const { advance, alive, calendar, user, world } = startTestReminders([meetingAt("a", MINUTE)])
  world.loadMs = 100
  await advance(FIRST_TICK)
  Object.assign(user, { epoch: 1, ready: false })
  await advance(100)
  expect(alive()).toEqual([])
  await advance(HOUR)
  expect(calendar.calls).toHaveLength(1)
})

it("leaves no timer after the shutdown", async () => {
  const { advance, calendar, overlay, reminders, run } = startTestReminders([meetingAt("a", MINUTE)])
  await advance(FIRST_TICK)
  await run(reminders.hook.shutdown)
  await advance(HOUR)
  expect([calendar.calls.length, overlay.currentToastVariant()]).toEqual([1, "call_card"])
})
