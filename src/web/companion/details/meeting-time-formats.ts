export const formatMeetingClockTime = (isoTime: string): string | null => {
  const date = new Date(isoTime)
  return Number.isNaN(date.getTime()) ? null : date.toLocaleTimeString("en-US", { hour: "numeric", minute: "2-digit" })
}

/** "Mon, Jan 5 · 3:04 PM". A value that doesn't parse is returned as it is. */
export const formatMeetingDateTime = (isoTime: string): string => {
  const time = formatMeetingClockTime(isoTime)
  if (time === null) return isoTime
  return `${new Date(isoTime).toLocaleDateString("en-US", { weekday: "short", month: "short", day: "numeric" })} · ${time}`
}
