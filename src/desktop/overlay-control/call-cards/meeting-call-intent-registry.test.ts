import { expect, it } from "vitest"
import { ThreadId } from "#contract/common/identifiers.ts"
import { HOUR, MINUTE, OTHER_ROOM, ROOM, SECOND } from "../meetings.fixture.ts"
import { makeMeetingCallIntentRegistry, type MeetingCallIntent } from "./meeting-call-intent-registry.ts"

const start = (startsAtMs = 0): MeetingCallIntent => ({
  kind: "start",
  authorizedBy: "notetaker",
  threadId: ThreadId.make("t"),
  startsAtMs,
})
const DECLINED: MeetingCallIntent = { kind: "declined", offered: "local_recording" }
const DECLINED_AGENT: MeetingCallIntent = { kind: "declined", offered: "agent" }

const keyOf = (calendarEventId: string, meetingLink = ROOM) => ({ calendarEventId, meetingLink, seriesId: null })
const byId = (calendarEventId: string) => ({ calendarEventId, meetingLink: null })
const idsOf = (entries: ReadonlyArray<{ key: { calendarEventId: string } }>) =>
  entries.map(({ key }) => key.calendarEventId)

const setUp = (intents: Record<string, MeetingCallIntent> = {}) => {
  const clock = { now: 0 }
  const lapsed: Array<string> = []
  const registry = makeMeetingCallIntentRegistry({
    now: () => clock.now,
    onExpired: ({ key }) => lapsed.push(key.calendarEventId),
  })
  for (const [id, intent] of Object.entries(intents)) registry.set(keyOf(id), intent, HOUR)
  return { registry, clock, lapsed }
}

it.each([
  [10 * MINUTE, 10 * MINUTE],
  [Number.NaN, 75 * MINUTE],
  [48 * HOUR, 24 * HOUR],
])("keeps an intent set to expire at %d until %d", (expiresAtMs, lastMoment) => {
  const { clock, lapsed, registry } = setUp()
  registry.set(keyOf("a"), DECLINED_AGENT, expiresAtMs)
  clock.now = lastMoment
  expect(registry.get(byId("a"))).toEqual(DECLINED_AGENT)
  clock.now++
  expect([registry.get(byId("a")), registry.clearAll(), lapsed]).toEqual([null, 0, ["a"]])
})

it.each([
  ["a start that is just due", { a: start(135 * SECOND) }, "a"],
  ["no start that isn't due yet", { a: start(136 * SECOND) }, undefined],
  ["the due one of two in a room", { a: start(3 * MINUTE), b: start(MINUTE) }, "b"],
  ["nothing when two are due", { a: DECLINED, b: start(), c: start() }, undefined],
  ["a due start before a decline", { a: DECLINED, b: start() }, "b"],
  ["the first decline of a local recording", { a: DECLINED_AGENT, b: DECLINED, c: DECLINED }, "b"],
])("finds by link %s", (_name, intents, expected) => {
  const { registry } = setUp(intents)
  const find = (meetingLink: string | null) => registry.match({ calendarEventId: null, meetingLink })
  expect(find(`${ROOM}?pwd=x`)?.key.calendarEventId).toBe(expected)
  expect([find(OTHER_ROOM), find(null)]).toEqual([null, null])
  expect(registry.match({ calendarEventId: "other", meetingLink: ROOM })).toBeNull()
})

it("reveals a replacement even if its values are the same", () => {
  const { registry } = setUp()
  const key = keyOf("a")
  registry.set(key, DECLINED, HOUR)
  const first = registry.match(byId("a"))
  expect(registry.match(byId("a"))?.intent).toBe(first?.intent)
  registry.set(key, DECLINED, HOUR)
  const second = registry.match(byId("a"))
  expect([second?.key === first?.key, second?.intent === first?.intent]).toEqual([false, false])
})

it("lists the starts on a link that are due", () => {
  const { registry } = setUp({ a: start(), b: start(), later: start(10 * MINUTE) })
  expect(idsOf(registry.dueStartsOnLink(ROOM))).toEqual(["a", "b"])
})

it("removes starts by event, by link or by a predicate, but never a decline", () => {
  const { lapsed, registry } = setUp({ a: start(), b: start(), c: start(HOUR), declined: DECLINED, gone: DECLINED })
  registry.set(keyOf("elsewhere", OTHER_ROOM), start(), HOUR)
  registry.clear(keyOf("gone"))
  expect(registry.clearStartsFor({ calendarEventId: null, meetingLink: null })).toEqual([])
  expect(idsOf(registry.clearStartsFor({ calendarEventId: "a", meetingLink: ROOM }))).toEqual(["a"])
  expect(idsOf(registry.spendStarts(({ key }) => key.calendarEventId === "b"))).toEqual(["b"])
  expect(idsOf(registry.clearStartsFor({ calendarEventId: null, meetingLink: ROOM }))).toEqual(["c"])
  expect([registry.clearAll(), registry.clearAll(), registry.epoch(), lapsed]).toEqual([2, 0, 2, []])
})

it("announces what is still requested after a decline, a removal and the end of the session", () => {
  const heard: Array<ReadonlyArray<string>> = []
  const onChange = () => void heard.push(registry.requestedEventIds())
  const registry = makeMeetingCallIntentRegistry({ now: () => 0, onChange })
  for (const id of ["a", "b", "c"]) registry.set(keyOf(id), start(), HOUR)
  heard.length = 0
  registry.set(keyOf("a"), DECLINED, HOUR)
  registry.clear(keyOf("b"))
  registry.clearAll()
  expect(heard).toEqual([["b", "c"], ["c"], []])
})
