const DAY_MS = 86_400_000

const midnightOf = (time: Date): number => new Date(time.getFullYear(), time.getMonth(), time.getDate()).getTime()

/** Days can have 23 or 25 hours, hence the rounding. */
const daysBetween = (from: Date, to: Date): number => Math.round((midnightOf(to) - midnightOf(from)) / DAY_MS)

export const bookingDayLabel = (start: Date, now: Date): string =>
  ["Today", "Tomorrow"][daysBetween(now, start)] ??
  start.toLocaleDateString([], { weekday: "long", month: "long", day: "numeric" })

export const bookingTimeLabel = (start: Date): string =>
  start.toLocaleTimeString([], { hour: "numeric", minute: "2-digit" })

/** In the user's language. Undefined when the browser can't name the zone. */
export const timeZoneName = (at = new Date()): string | undefined =>
  new Intl.DateTimeFormat([], { timeZoneName: "long" }).formatToParts(at).find(({ type }) => type === "timeZoneName")
    ?.value
