import { expect, test } from "vitest"
import type { MeetingCallPreference } from "#contract/meetings/call-preference.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { collectEnds } from "#web/meetings/live/call-ends.ts"
import { inProgressRows } from "#web/meetings/live/in-progress-rows.ts"
import { activeMeeting, botSession, MEETING, ZOOM } from "#web/meetings/meetings.fixture.ts"
import { callRowsOf, type CallRowsInput } from "./call-rows.ts"

const at = (time: string) => `2026-03-04T${time}:00.000Z`

const meetingAt = (id: string, start: string, end: string): CalendarMeeting => ({
  ...MEETING,
  id,
  startTime: at(start),
  endTime: at(end),
  participants: [],
  location: null,
  description: null,
  isAllDay: false,
})

/** Two meetings on one link. */
const [FIRST, SECOND] = [meetingAt("first", "10:00", "10:30"), meetingAt("second", "10:30", "11:00")]

const prefers = (fields: Partial<MeetingCallPreference>) => () => ({
  calendarEventId: "",
  effectiveMode: "notetaker" as const,
  botAutoJoins: false,
  botAvailable: true,
  ...fields,
})

const rowsAt = (time: string, facts: Partial<CallRowsInput> = {}) => {
  const rows = callRowsOf({
    meetings: [FIRST, SECOND],
    kept: [],
    now: new Date(at(time)),
    callsInProgress: [],
    sessions: [],
    ends: [],
    capturePaused: false,
    preferenceOf: prefers({}),
    ...facts,
  })
  return [...rows.values()].map(({ meeting, state }) =>
    [meeting.id, state.kind, ...("mode" in state ? [state.mode] : [])].join(" "),
  )
}

const botSince = (time: string) => inProgressRows([botSession("bot", { startedAt: at(time) })], null)
const desktopSince = (time: string) => inProgressRows([], activeMeeting({ meetingLink: ZOOM, startedAt: at(time) }))
const endOf = (startedAt: string, endedAt: string, endReason: "call_over" | "dropped" | "removed") =>
  collectEnds([], [botSession("bot", { startedAt: at(startedAt), endedAt: at(endedAt), endReason, status: "ended" })])

const CASES: ReadonlyArray<[name: string, time: string, facts: Partial<CallRowsInput>, rows: ReadonlyArray<string>]> = [
  ["before both", "09:59", {}, ["first upcoming", "second upcoming"]],
  ["after the first's end", "10:44", {}, ["first not_started notetaker", "second not_started notetaker"]],
  ["a quarter of an hour after it", "10:45", {}, ["first gone", "second not_started notetaker"]],
  ["without a preference", "10:00", { preferenceOf: () => null }, ["first unknown", "second upcoming"]],
  ["without a call", "10:00", { meetings: [{ ...FIRST, meetingLink: null }] }, ["first unknown"]],
  [
    "not to be recorded",
    "10:00",
    { preferenceOf: prefers({ effectiveMode: "do_not_record" }) },
    ["first off", "second upcoming"],
  ],
  [
    "for a bot that can't join",
    "10:00",
    { preferenceOf: prefers({ effectiveMode: "call_participant", botAvailable: false }) },
    ["first not_started notetaker", "second upcoming"],
  ],
  [
    "with a call from ten minutes before the second, while the first runs",
    "10:25",
    { callsInProgress: botSince("10:20") },
    ["first recording participant", "second upcoming"],
  ],
  [
    "with two calls of the first, whose row shows the newer one",
    "10:10",
    { callsInProgress: [...botSince("10:05"), ...desktopSince("10:00")] },
    ["first recording participant", "second upcoming"],
  ],
  [
    "with the first's call long after its end, paused on this computer",
    "11:10",
    { callsInProgress: desktopSince("10:05"), capturePaused: true },
    ["first paused", "second not_started notetaker"],
  ],
  [
    "with a bot on its way to the second, while the first is recorded",
    "10:31",
    {
      callsInProgress: desktopSince("10:00"),
      sessions: [botSession("next", { status: "joining", startedAt: at("10:31") })],
    },
    ["first recording notetaker", "second joining"],
  ],
  [
    "after the first's call is over",
    "10:20",
    { ends: endOf("10:01", "10:19", "call_over") },
    ["first gone", "second upcoming"],
  ],
  [
    "after the bot was removed",
    "10:20",
    { ends: endOf("10:01", "10:19", "removed") },
    ["first not_started notetaker", "second upcoming"],
  ],
  [
    "after the user joined early and left again",
    "09:56",
    { ends: endOf("09:50", "09:55", "call_over") },
    ["first upcoming", "second upcoming"],
  ],
  [
    "recorded in its own thread, without a link",
    "10:10",
    { callsInProgress: inProgressRows([], activeMeeting({ meetingLink: null }), "second") },
    ["first not_started notetaker", "second recording notetaker"],
  ],
  ["cancelled", "10:10", { meetings: [SECOND], kept: [FIRST, SECOND] }, ["second upcoming"]],
  [
    "cancelled during its call",
    "10:10",
    { meetings: [SECOND], kept: [FIRST, SECOND], callsInProgress: botSince("10:00") },
    ["first recording participant", "second upcoming"],
  ],
  [
    "ended, and so no longer in the calendar",
    "10:35",
    { meetings: [SECOND], kept: [FIRST, SECOND] },
    ["first not_started notetaker", "second not_started notetaker"],
  ],
]

test.each(CASES)("the rows of two meetings on one link: %s", (_name, time, facts, rows) => {
  expect(rowsAt(time, facts)).toEqual(rows)
})

test("a call whose start isn't known ends the meeting that had begun, but not one that was about to", () => {
  const overAt = (time: string) => ({
    ends: [
      {
        meetingLink: ZOOM,
        source: "bot" as const,
        reason: "call_over" as const,
        endedAt: new Date(at(time)),
        startedAt: null,
        sessionId: null,
      },
    ],
  })
  expect(rowsAt("10:31", overAt("10:29"))).toEqual(["first gone", "second not_started notetaker"])
  expect(rowsAt("09:55", overAt("09:50"))).toEqual(["first upcoming", "second upcoming"])
})
