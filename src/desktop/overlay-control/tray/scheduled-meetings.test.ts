import { expect, it } from "vitest"
import { inTimeZone, meetingAt } from "../meetings.fixture.ts"
import { bucketScheduledMeetings } from "./scheduled-meetings.ts"

// In New York the 8th of March has 23 hours.
it.each(["America/New_York", "Pacific/Auckland"])("divides the days at midnight in %s", (zone) =>
  inTimeZone(zone, () => {
    const starts = ["09T00:00", "08T23:59", "08T00:00", "07T23:30", "07T12:01", "07T12:00"]
    const meetings = starts.map((start) => meetingAt(start, Date.parse(`2026-03-${start}`)))
    const { tomorrow, upNext } = bucketScheduledMeetings(
      [
        meetingAt("unreadable", 0, { startTime: "x" }),
        meetingAt("holiday", Date.parse("2026-03-08T00:00"), { isAllDay: true }),
        ...meetings,
      ],
      new Date("2026-03-07T12:00"),
    )
    expect(upNext.map((row) => row.calendarEventId)).toEqual(["07T12:01", "07T23:30"])
    expect(tomorrow.map((row) => row.calendarEventId)).toEqual(["08T00:00", "08T23:59"])
  }),
)
