import { expect, it } from "vitest"
import { botEntry, meetingAt, MINUTE, OTHER_ROOM, ROOM } from "../meetings.fixture.ts"
import { deriveUnrecordedLiveRows } from "./unrecorded-live-rows.ts"

const ELSEWHERE = meetingAt("elsewhere", 0, { meetingLink: OTHER_ROOM })
const ONE_ROOM = [meetingAt("a", -10 * MINUTE), meetingAt("b", 0), ELSEWHERE]
const entryLinks = new Map([["local", ROOM]])

it.each([
  ["from their start", [meetingAt("now", 0), meetingAt("soon", 1)], [], ["now"]],
  ["until 15 minutes after their end", [meetingAt("a", -44 * MINUTE), meetingAt("b", -45 * MINUTE)], [], ["a"]],
  ["only with a link", [meetingAt("a", 0, { meetingLink: null })], [], []],
  ["unless they take all day", [meetingAt("a", 0, { isAllDay: true })], [], []],
  ["only with a readable end", [meetingAt("a", 0, { endTime: "x" })], [], []],
  [
    "unless their room is recorded for one of them",
    ONE_ROOM,
    [botEntry("k", { matchedCalendarEventId: "a" })],
    ["elsewhere"],
  ],
  ["unless the local capture has their link", ONE_ROOM, [botEntry("local")], ["elsewhere"]],
  ["beside a recording that names nothing", ONE_ROOM, [botEntry("k")], ["a", "b", "elsewhere"]],
])("lists meetings %s", (_name, meetings, entries, expected) => {
  const { rows } = deriveUnrecordedLiveRows({ meetings, entries, entryLinks, nowMs: 0 })
  expect(rows.map((row) => row.calendarEventId)).toEqual(expected)
})

it("returns the five earliest rows and the ids of all", () => {
  const meetings = [..."edcba"].map((id) => meetingAt(id, 0)).concat(meetingAt("z", -1))
  const { rows, unclaimedIds } = deriveUnrecordedLiveRows({ meetings, entries: [], entryLinks, nowMs: 0 })
  expect([rows.map((row) => row.calendarEventId).join(""), unclaimedIds.size]).toEqual(["zabcd", 6])
})
