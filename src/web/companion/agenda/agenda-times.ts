import { formatMeetingClockTime } from "../details/meeting-time-formats.ts"

/** "Mon 5 Jan". */
export const agendaDateLabel = (isoTime: string | null): string | null => {
  const date = new Date(isoTime ?? NaN)
  if (Number.isNaN(date.getTime())) return null
  const part = (options: Intl.DateTimeFormatOptions) => date.toLocaleDateString("en-US", options)
  return `${part({ weekday: "short" })} ${date.getDate()} ${part({ month: "short" })}`
}

export const agendaTimeRange = (start: string | null, end: string | null): string | null => {
  const [from, to] = [formatMeetingClockTime(start ?? ""), formatMeetingClockTime(end ?? "")]
  return from && to ? `${from} – ${to}` : from
}

export const agendaWhenLine = (start: string | null, end: string | null): string | null =>
  [agendaDateLabel(start), agendaTimeRange(start, end)].filter(Boolean).join(" ") || null
