// @vitest-environment happy-dom
import { screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import type { CalendarParticipant } from "#web/api/calendar/calendar-meeting.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import { calendarAttendeesToParticipants, fillAttendeeEmails } from "./attendees.ts"
import { descriptionPlainText } from "./description-plain-text.ts"
import { MeetingDetailsSection } from "./meeting-details-section.tsx"
import { formatMeetingDateTime } from "./meeting-time-formats.ts"

const NOBODY: LiveParticipant = {
  providerId: 1,
  name: null,
  email: null,
  isHost: false,
  role: "unknown",
  platform: null,
  status: "active",
}

test.each([
  [{ email: "jane.doe@x.example" }, "Jane Doe"],
  [{ email: "jdoe@x.example" }, "jdoe"],
  [{}, "Unknown"],
  [{ email: " M.Whitlock@halvorn.example" }, "Mara Whitlock (you)"],
  [{ name: "mara_whitlock" }, "mara_whitlock (you)"],
  [{ name: "M Whitlock" }, "M Whitlock (you)"],
  [{ name: "Orvo for Mara - Recording" }, undefined],
  [{ name: "Notetaker" }, undefined],
])("the participant %j is listed as %j", async (fields, shown) => {
  const user = { currentUserEmail: "m.whitlock@halvorn.example", currentUserName: "Mara Whitlock" }
  await renderPage(
    <MeetingDetailsSection participants={[{ ...NOBODY, ...fields }]} botDisplayName="Notetaker" {...user} />,
  )
  expect(screen.queryByTestId("attendee-name")?.textContent).toBe(shown)
  expect(screen.queryByText("No attendee data for this call.") === null).toBe(shown !== undefined)
})

test("the calendar gives its guests without rooms and those who declined, and their addresses to the call's people", () => {
  const guests: ReadonlyArray<CalendarParticipant> = [
    { email: "ben@x.example", name: "Ben", responseStatus: "declined" },
    { email: "room@x.example", name: "Room 4", responseStatus: "accepted", resource: true },
    { email: "ada@x.example", name: "Ada Vessim", responseStatus: "needsAction" },
  ]
  expect(calendarAttendeesToParticipants(guests)).toEqual([
    { ...NOBODY, providerId: 0, name: "Ada Vessim", email: "ada@x.example" },
  ])
  const people = [{ ...NOBODY, name: "ada.VESSIM" }, { ...NOBODY, name: "Ben", email: "own@x.example" }, NOBODY]
  expect(fillAttendeeEmails(people, guests).map(({ email }) => email)).toEqual(["ada@x.example", "own@x.example", null])
})

test.each([
  ["<p> One </p><P>Two<BR />three</ P>", "One\nTwo\nthree"],
  ["a<br><br><br><br><b>b</b>&nbsp;&QUOT;c&#39;", "a\n\nb \"c'"],
  ["&amp;lt; &lt;b&gt;", "&lt; <b>"],
])("the description %j reads %j", (description, text) => {
  expect(descriptionPlainText(description)).toBe(text)
})

test("a meeting's time is in US English, and one that doesn't parse stays as it is", () => {
  expect(formatMeetingDateTime("2026-01-05T15:04:00")).toMatch(/^Mon, Jan 5 · 3:04\sPM$/)
  expect(formatMeetingDateTime("soon")).toBe("soon")
})
