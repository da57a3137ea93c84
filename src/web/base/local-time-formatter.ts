/**
 * The local time as if it were UTC, for a formatter that is made once: `Intl.DateTimeFormat` keeps the time zone in
 * which it was made, but the desktop app stays open while its user travels.
 */
export const localAsUtc = (time: Date | number): Date => {
  const date = new Date(time)
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000)
}

/** Formats local times with a formatter that is made once. */
export const localTimeFormatter = (locale: string | undefined, options: Intl.DateTimeFormatOptions) => {
  const formatter = new Intl.DateTimeFormat(locale, { ...options, timeZone: "UTC" })
  return (time: Date | number): string => formatter.format(localAsUtc(time))
}
