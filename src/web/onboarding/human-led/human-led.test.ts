import { expect, test } from "vitest"
import { isCancelUrl } from "./cancel-link.ts"
import { sanitizeMessageLink } from "./message-link.ts"
import { readSchedulerMessage } from "./scheduler-message.ts"

const SCHEDULER = "https://book.orvo.example"
const START = Date.parse("2026-03-10T15:00:00.000Z")

const booked = (bookingResponse: object) => ({ meetingBookSucceeded: true, meetingsPayload: { bookingResponse } })
const AT_START = { postResponse: { timerange: { start: String(START) } } }

test.each([
  [SCHEDULER, booked(AT_START), "booked"],
  ["https://eu1.hubspot.com", booked(AT_START), "booked"],
  ["https://nothubspot.com", booked(AT_START), "ignored"],
  ["http://meetings.hubspot.com", booked(AT_START), "ignored"],
  ["null", booked(AT_START), "ignored"],
  [SCHEDULER, { ...booked(AT_START), meetingBookSucceeded: "yes" }, "ignored"],
  [SCHEDULER, { height: 600 }, "ignored"],
  [SCHEDULER, "booked", "ignored"],
  [SCHEDULER, booked({}), "unreadable"],
  [SCHEDULER, booked({ startTime: " " }), "unreadable"],
  [SCHEDULER, booked({ startTime: { at: START } }), "unreadable"],
  [SCHEDULER, booked({ event: { startTime: START }, startTime: "soon" }), "booked"],
  [SCHEDULER, booked({ startTime: "2026-03-10T15:00:00Z" }), "booked"],
])("a message from %s with %j is %s", (origin, data, kind) => {
  const message = readSchedulerMessage({ origin, data }, SCHEDULER)
  expect(message).toMatchObject(kind === "booked" ? { kind, startsAt: new Date(START) } : { kind })
})

test.each([
  [{ event: { location: "https://zoom.us/j/1" }, joinUrl: "https://calls.example/2" }, "https://calls.example/2"],
  [
    { event: { location: "Harbour Street 4" }, postResponse: { location: "https://us02web.zoom.us/j/3" } },
    "https://us02web.zoom.us/j/3",
  ],
  [{ event: { location: "https://maps.example/harbour-street-4" } }, ""],
  [{ event: { conferenceUrl: 5 } }, ""],
])("the booking %j is joined at %j", (places, joinUrl) => {
  const data = booked({ ...places, startTime: START })
  expect(readSchedulerMessage({ origin: SCHEDULER, data }, SCHEDULER)).toMatchObject({ joinUrl })
})

test.each([
  ["Join (https://zoom.us/j/1?pwd=a&amp;x=&#50;).", "https://zoom.us/j/1?pwd=a&x=2"],
  ['<a href="https://zoom.us/j/1">', "https://zoom.us/j/1"],
  ["http://zoom.us/j/1", ""],
  [`https://zoom.us/${"j".repeat(2048)}`, ""],
])("the link in %s is %j", (text, link) => {
  expect(sanitizeMessageLink(text)).toBe(link)
})

test.each([
  ["https://app.hubspot.com/meetings/cancel?cancelId=7", true],
  ["https://app.hubspot.com/meetings/cancel?cancelId=", false],
  ["https://app.hubspot.com/contacts?cancelId=7", false],
  ["https://app.hubspot.com.evil.example/meetings/cancel?cancelId=7", false],
  ["Cancel at https://app.hubspot.com/meetings/cancel?cancelId=7", false],
  ["", false],
])("%s cancels an appointment: %s", (text, isCancel) => {
  expect(isCancelUrl(text)).toBe(isCancel)
})
