import { expect, test } from "vitest"
import { readAs } from "../common/decoding.fixture.ts"
import { CalendarMeeting, CalendarStreamEvent } from "./calendar-meeting.ts"

test("an absent series reads as null, and an absent availability stays absent", () => {
  const meeting = {
    id: "m",
    title: "",
    startTime: "",
    endTime: "",
    meetingLink: null,
    participants: [],
    location: null,
    description: null,
    isAllDay: false,
  }
  expect(readAs(CalendarMeeting, meeting)).toStrictEqual({ ...meeting, seriesId: null })
})

test("a change event is recognised by its tag, in both of its forms", () => {
  const short = { _tag: "calendar_changed", timestamp: "now" }
  const long = { ...short, userId: "u", emittedAt: "now" }
  expect([short, long].map((event) => readAs(CalendarStreamEvent, event))).toEqual([short, long])
  expect(readAs(CalendarStreamEvent, { type: "calendar_changed", timestamp: "now" })).toMatch(/^refused/)
})
