import type { EntryLastAction, LibraryEntry } from "#web/api/library/library-entry.ts"
import { localTimeFormatter } from "#web/base/local-time-formatter.ts"

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS

const ACTION_PREFIXES: Readonly<Record<EntryLastAction, string>> = {
  viewed: "",
  edited: "Edited ",
  created: "Created ",
  shared: "Shared ",
}

const midnightOf = (time: Date): number => new Date(time).setHours(0, 0, 0, 0)

/** Rounded, because a day on which the clocks change has 23 or 25 hours. */
const daysBetween = (time: Date, now: Date): number => Math.round((midnightOf(now) - midnightOf(time)) / DAY_MS)

/** The formatters are made once: making one costs more than drawing a row. */
const dateFormat = (options: Intl.DateTimeFormatOptions) => {
  const thisYear = localTimeFormatter("en-US", options)
  const earlier = localTimeFormatter("en-US", { ...options, year: "numeric" })
  return (time: Date, now: Date) => (time.getFullYear() < now.getFullYear() ? earlier : thisYear)(time)
}
const formatDate = dateFormat({ month: "short", day: "numeric" })
const formatDay = dateFormat({ weekday: "short", month: "short", day: "numeric" })

export const dayHeading = (day: Date, now: Date): string => {
  const days = daysBetween(day, now)
  if (days <= 0) return "Today"
  return days === 1 ? "Yesterday" : formatDay(day, now)
}

export const relativeActionTime = (time: Date, now: Date): string => {
  const passedMs = now.getTime() - time.getTime()
  if (passedMs < MINUTE_MS) return "Just now"
  if (passedMs < HOUR_MS) return `${Math.floor(passedMs / MINUTE_MS)}m ago`
  const days = daysBetween(time, now)
  if (days === 0) return `${Math.floor(passedMs / HOUR_MS)}h ago`
  return days === 1 ? "Yesterday" : formatDate(time, now)
}

export const lastActionLabel = (action: EntryLastAction, time: Date, now: Date): string =>
  ACTION_PREFIXES[action] + relativeActionTime(time, now)

export interface DayGroup<Entry = LibraryEntry> {
  readonly key: string
  readonly heading: string
  readonly entries: ReadonlyArray<Entry>
}

/** By the local day of the last action, the newest day and the newest entry first. */
export const groupEntriesByDay = <Entry extends Pick<LibraryEntry, "lastActionAt">>(
  entries: ReadonlyArray<Entry>,
  now: Date,
): ReadonlyArray<DayGroup<Entry>> => {
  const newestFirst = entries.toSorted((one, other) => other.lastActionAt.getTime() - one.lastActionAt.getTime())
  return [...Map.groupBy(newestFirst, ({ lastActionAt }) => midnightOf(lastActionAt))].map(([day, ofDay]) => ({
    key: String(day),
    heading: dayHeading(new Date(day), now),
    entries: ofDay,
  }))
}
