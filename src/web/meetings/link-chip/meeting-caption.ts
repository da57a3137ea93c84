import type { CallPlatform } from "#contract/meetings/meeting-platform.ts"
import { localTimeFormatter } from "#web/base/local-time-formatter.ts"
import { isSameLocalDay } from "../calendar/meeting-times.ts"
import { displayMeetingTitle } from "../calendar/meeting-title.ts"

export type LinkMeetingDescription =
  | { readonly kind: "calendar"; readonly title: string; readonly start: string; readonly end: string }
  | { readonly kind: "unscheduled"; readonly platform: CallPlatform; readonly meetingId: string | null }

export const NOT_ON_CALENDAR_SUFFIX = " · not on your calendar"

export const PLATFORM_MEETING_NAMES: Readonly<Record<CallPlatform, string>> = {
  zoom: "Zoom meeting",
  google_meet: "Google Meet",
  microsoft_teams: "Microsoft Teams meeting",
  webex: "Webex meeting",
  goto_meeting: "GoTo Meeting",
}

/** 9 digits as 3-3-3, 10 as 3-3-4, 11 as 3-4-4. */
export const ZOOM_ID_GROUPING = [/^(\d{3})(\d{3})(\d{3,4})$/, /^(\d{3})(\d{4})(\d{4})$/]

let formatClock: ReturnType<typeof localTimeFormatter> | undefined

/** In the user's locale, unlike `formatTimeOfDay`. */
export const formatClockTime = (isoTime: string): string | null => {
  const time = Date.parse(isoTime)
  formatClock ??= localTimeFormatter(undefined, { hour: "numeric", minute: "2-digit" })
  return Number.isNaN(time) ? null : formatClock(time)
}

export const formatTimeRange = (start: string, end: string): string | null => {
  const [from, to] = [formatClockTime(start), formatClockTime(end)]
  return from && to && `${from} – ${to}`
}

export const formatMonthDay = (date: Date): string =>
  date.toLocaleDateString(undefined, { month: "short", day: "numeric" })

export const groupZoomMeetingNumber = (digits: string): string =>
  ZOOM_ID_GROUPING.reduce((text, grouping) => text.replace(grouping, "$1 $2 $3"), digits)

export const meetingCaption = (description: LinkMeetingDescription, now: Date): string => {
  if (description.kind === "unscheduled") {
    const { meetingId, platform } = description
    const number = meetingId && platform === "zoom" ? groupZoomMeetingNumber(meetingId) : meetingId
    return PLATFORM_MEETING_NAMES[platform] + (number ? ` ${number}` : "") + NOT_ON_CALENDAR_SUFFIX
  }
  const title = displayMeetingTitle(description.title)
  const range = formatTimeRange(description.start, description.end)
  if (range === null) return title
  const start = new Date(description.start)
  return `${title} · ${isSameLocalDay(start, now) ? "" : `${formatMonthDay(start)}, `}${range}`
}
