const TIME = new Intl.DateTimeFormat("en-US", { hour: "numeric", minute: "2-digit" })
const DATE = new Intl.DateTimeFormat("en-US", { weekday: "short", month: "short", day: "numeric" })

export const formatMeetingClockTime = (isoTime: string): string | null => {
  const date = new Date(isoTime)
  return Number.isNaN(date.getTime()) ? null : TIME.format(date)
}

/** "Mon, Jan 5 · 3:04 PM". A value that doesn't parse is returned as it is. */
export const formatMeetingDateTime = (isoTime: string): string => {
  const time = formatMeetingClockTime(isoTime)
  return time === null ? isoTime : `${DATE.format(new Date(isoTime))} · ${time}`
}
