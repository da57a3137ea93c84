import { localAsUtc } from "#web/base/local-time-formatter.ts"

const DAY_MS = 86_400_000

/** Newer versions of ICU put a narrow no-break space before "AM". */
export const normalizeNarrowSpaces = (text: string): string => text.replace(/[\u202f\u00a0]/g, " ")

export const localTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone

const makeFormatter = (timeZone: string, options: Intl.DateTimeFormatOptions) => {
  try {
    return new Intl.DateTimeFormat("en-US", { ...options, timeZone })
  } catch {
    // The zone is unknown here, and a time in UTC is better than none.
    return new Intl.DateTimeFormat("en-US", { ...options, timeZone: "UTC" })
  }
}

/** Making a formatter takes hundreds of times as long as using it, and a list of runs needs several for each row. */
const formatters = new Map<string, Intl.DateTimeFormat>()

const formatterIn = (timeZone: string, options: Intl.DateTimeFormatOptions) => {
  const key = JSON.stringify([timeZone, options])
  const formatter = formatters.get(key) ?? makeFormatter(timeZone, options)
  formatters.set(key, formatter)
  return formatter
}

export const formatInZone = (date: Date, timeZone: string, options: Intl.DateTimeFormatOptions): string =>
  normalizeNarrowSpaces(formatterIn(timeZone, options).format(date))

export const formatClockTime = (date: Date, timeZone: string): string =>
  formatInZone(date, timeZone, { hour: "numeric", minute: "2-digit", hour12: true })

/** Counts calendar days, so a day of 23 or 25 hours is still one. */
const dayNumber = (date: Date, timeZone: string): number => {
  const [month, day, year] = formatInZone(date, timeZone, { year: "numeric", month: "2-digit", day: "2-digit" })
    .split("/")
    .map(Number)
  return Date.UTC(year!, month! - 1, day) / DAY_MS
}

export const formatDayTime = (date: Date, timeZone: string, now: Date): string => {
  const daysAgo = dayNumber(now, timeZone) - dayNumber(date, timeZone)
  const day = ["Today", "Yesterday"][daysAgo] ?? formatInZone(date, timeZone, { month: "short", day: "numeric" })
  return `${day} at ${formatClockTime(date, timeZone)}`
}

/** In UTC, because asking for the name of the local time zone makes a formatter each time. */
export const formatLocalDayTime = (date: Date, now: Date): string =>
  formatDayTime(localAsUtc(date), "UTC", localAsUtc(now))
