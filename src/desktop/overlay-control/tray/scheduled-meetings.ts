import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"
import { startMs } from "../call-cards/meeting-times.ts"
import type { TrayContext, TrayScheduledRow } from "./tray-context.ts"

const SCHEDULED_SECTION_CAP = 5

/** Counted in calendar days, since not every day has 24 hours. */
export const localMidnight = (now: Date, daysAhead: number): number =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() + daysAhead).getTime()

/** The meetings that haven't started yet today, and tomorrow's. A holiday has no time to list it by. */
export const bucketScheduledMeetings = (
  meetings: ReadonlyArray<CalendarMeeting>,
  now: Date,
): Pick<TrayContext, "tomorrow" | "upNext"> => {
  const ahead = meetings
    .filter((meeting) => !meeting.isAllDay && startMs(meeting) > now.getTime())
    .toSorted((one, other) => startMs(one) - startMs(other))
  const rowsOfDay = (day: number): ReadonlyArray<TrayScheduledRow> => {
    const from = localMidnight(now, day)
    const until = localMidnight(now, day + 1)
    return ahead
      .filter((meeting) => startMs(meeting) >= from && startMs(meeting) < until)
      .slice(0, SCHEDULED_SECTION_CAP)
      .map(({ endTime, id, startTime, title }) => ({ calendarEventId: id, title, start: startTime, end: endTime }))
  }
  return { upNext: rowsOfDay(0), tomorrow: rowsOfDay(1) }
}
