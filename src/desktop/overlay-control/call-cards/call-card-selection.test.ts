import { expect, it } from "vitest"
import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import { ROOM } from "../meetings.fixture.ts"
import { type CallCardInput, selectCallCard, unscheduledCallCard } from "./call-card-selection.ts"

const record = (effectiveMode: PerMeetingMode | null, more = {}) => ({
  calendarEventId: "e",
  effectiveMode,
  botAutoJoins: false,
  botAvailable: true,
  ...more,
})

const select = (input: Partial<CallCardInput>, meeting: Partial<CallCardInput["meeting"]> = {}) =>
  selectCallCard({
    meeting: { id: "e", title: "Demo", meetingLink: ROOM, seriesId: null, ...meeting },
    minutesUntilStart: 1,
    preference: null,
    lastKnown: null,
    alreadyRecording: false,
    ...input,
  })

const TRANSCRIBE = ["join_and_transcribe", "join_call"]
const AGENT_ACTIONS = ["join_and_add_orvo", "join_call"]
const AGENT = record("call_participant")
const BLANK_LINK = { meetingLink: "  " }

it.each([
  ["no record", {}, {}, TRANSCRIBE],
  ["a running capture", { alreadyRecording: true }, {}, "already_recording"],
  ["notetaker over an older record", { preference: record("notetaker"), lastKnown: AGENT }, {}, TRANSCRIBE],
  ["notetaker without a link", { preference: record("notetaker") }, BLANK_LINK, ["start_transcribing"]],
  ["a Webex call", {}, { meetingLink: "https://acme.webex.com/meet/ada" }, ["join_call"]],
  ["a GoTo call with the agent", { preference: AGENT }, { meetingLink: "https://meet.goto.com/1" }, AGENT_ACTIONS],
  ["a record without mode", { preference: record(null), lastKnown: record("do_not_record") }, {}, "do_not_record"],
  ["the agent", { preference: AGENT }, {}, AGENT_ACTIONS],
  ["the agent joining by itself", { preference: { ...AGENT, botAutoJoins: true } }, {}, ["join_call"]],
  ["the agent unavailable", { preference: { ...AGENT, botAutoJoins: true, botAvailable: false } }, {}, TRANSCRIBE],
  ["the agent without a link", { preference: AGENT }, BLANK_LINK, "no_link_for_agent"],
  ["an empty id", {}, { id: "" }, "calendar_event_id"],
  ["an empty id and no card anyway", { preference: record("do_not_record") }, { id: "" }, "do_not_record"],
  ["a series id too long", {}, { seriesId: "s".repeat(513) }, "series_id"],
  ["a link too long", {}, { meetingLink: "l".repeat(2049) }, "meeting_link"],
  ["all at their bounds", {}, { id: "e".repeat(512), meetingLink: "l".repeat(2048) }, TRANSCRIBE],
])("selects the card for %s", (_name, input, meeting, expected) => {
  const found = select(input, meeting)
  const decision = found.kind === "card" ? found.card.actions : found.kind === "none" ? found.reason : found.bound
  expect(decision).toEqual(expected)
})

it.each([
  [" Demo ", 1, "Demo", "Starts in 1 minute", "Demo"],
  ["  ", 0, "(No title)", "Starts in 0 minutes", "Looks like you're on a call"],
  [null, 2, "(No title)", "Starts in 2 minutes", "Looks like you're on a call"],
])("words the cards of a meeting titled %j", (given, minutesUntilStart, title, subtitle, unscheduledTitle) => {
  expect(select({ minutesUntilStart }, { title: given, ...BLANK_LINK })).toMatchObject({
    card: { title, subtitle, calendarEventId: "e", meetingLink: null },
  })
  expect(unscheduledCallCard(given).title).toBe(unscheduledTitle)
})
