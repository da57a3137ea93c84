/** An occurrence without a known end counts as in progress for this long after its start. */
export const SERIES_OCCURRENCE_LOOKBACK_MS = 3 * 60 * 60_000

const DATED_ID = /_(\d{4})(\d{2})(\d{2})(?:T(\d{2})(\d{2})(\d{2})Z)?$/

/** Calendars append an occurrence's start, in UTC, to its event id. */
export const occurrenceStartFromEventId = (eventId: string): Date | null => {
  const [, year, month, day, hours = "00", minutes = "00", seconds = "00"] = DATED_ID.exec(eventId) ?? []
  if (year === undefined || Number(year) < 100) return null
  const written = `${year}-${month}-${day}T${hours}:${minutes}:${seconds}.000Z`
  const start = new Date(written)
  // `Date` would accept February 30 as a day in March.
  return start.toJSON() === written ? start : null
}
