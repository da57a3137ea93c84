import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import {
  formatTimeOfDay,
  groupMeetingsByDay,
  isDayNote,
  isJoinableNow,
  localDayKey,
  meetingDayKey,
  meetingSpan,
  meetingTimeLabel,
  type MeetingDayGroup,
} from "../calendar/meeting-times.ts"

type Meetings = ReadonlyArray<CalendarMeeting>

/** Collapsed: today, after a call that has run past midnight, or else the first day that has meetings. */
export const shownDays = (meetings: Meetings, now: Date, expanded: boolean): ReadonlyArray<MeetingDayGroup> => {
  const days = groupMeetingsByDay(meetings)
  if (expanded) return days
  const today = localDayKey(now)
  // Otherwise a week off would hide the next meetings behind the day on which it began.
  const current = meetings.filter((meeting) => !meeting.isAllDay || meetingDayKey(meeting) >= today)
  const currentDays = groupMeetingsByDay(current)
  if (!currentDays.some(({ dayKey }) => dayKey === today)) return [...currentDays, ...days].slice(0, 1)
  const isShown = (meeting: CalendarMeeting) => {
    const startDay = meetingDayKey(meeting)
    return startDay === today || (startDay < today && Date.parse(meeting.endTime) > now.getTime())
  }
  return groupMeetingsByDay(current.filter(isShown))
}

export interface DefaultRow {
  readonly meeting: CalendarMeeting
  readonly isFirst: boolean
  readonly isFirstUpcoming: boolean
  readonly isImminent: boolean
  readonly isCaptured: boolean
  /** Its call has ended before the meeting's scheduled end. */
  readonly isOver: boolean
}

interface RowFacts {
  readonly now: Date
  readonly joinThresholdMinutes: number
  readonly isCaptured: (meeting: CalendarMeeting) => boolean
  readonly isOver: (meeting: CalendarMeeting) => boolean
}

/** `shown` is every listed meeting, in display order. */
export const defaultRowOf = (meeting: CalendarMeeting, shown: Meetings, facts: RowFacts): DefaultRow => {
  const { isCaptured, isOver, joinThresholdMinutes, now } = facts
  // A meeting stays listed after its end until the calendar is read again, and mustn't hide the next one's button.
  const meetings = shown.filter(
    (other) => !isDayNote(other) && meetingSpan(other).end >= now.getTime() && !isOver(other),
  )
  const firstUpcoming = meetings.find((other) => meetingSpan(other).start > now.getTime() && !isCaptured(other))
  return {
    meeting,
    isFirst: meeting === (meetings[0] ?? shown[0]),
    isFirstUpcoming: meeting === firstUpcoming,
    isImminent: !isDayNote(meeting) && !isOver(meeting) && isJoinableNow(meeting, now, joinThresholdMinutes),
    isCaptured: isCaptured(meeting),
    isOver: isOver(meeting),
  }
}

export const rowTimeLabel = ({ isFirst, isImminent, meeting }: DefaultRow): string =>
  isFirst && isImminent && !meeting.isAllDay ? `Now – ${formatTimeOfDay(meeting.endTime)}` : meetingTimeLabel(meeting)

/** The row that the next-meeting coachmark points at. */
export const isNextMeeting = ({ isCaptured, isFirst, isImminent }: DefaultRow): boolean =>
  isFirst && isImminent && !isCaptured
