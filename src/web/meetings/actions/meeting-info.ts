import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"

/** A calendar meeting as the meeting actions take it. */
export type MeetingInfo = Pick<CalendarMeeting, "id" | "title" | "meetingLink" | "startTime" | "endTime" | "seriesId">
