import { localTimeFormatter } from "#web/base/local-time-formatter.ts"

const formatTime = localTimeFormatter("en-US", { hour: "numeric", minute: "2-digit" })
const formatDate = localTimeFormatter("en-US", { weekday: "short", month: "short", day: "numeric" })

export const formatMeetingClockTime = (isoTime: string): string | null => {
  const date = new Date(isoTime)
  return Number.isNaN(date.getTime()) ? null : formatTime(date)
}

/** "Mon, Jan 5 · 3:04 PM". A value that doesn't parse is returned as it is. */
export const formatMeetingDateTime = (isoTime: string): string => {
  const time = formatMeetingClockTime(isoTime)
  return time === null ? isoTime : `${formatDate(new Date(isoTime))} · ${time}`
}
