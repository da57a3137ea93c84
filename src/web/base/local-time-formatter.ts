/**
 * Formats local times with a formatter that is made once. `Intl.DateTimeFormat` keeps the time zone in which it was
 * made, but the desktop app stays open while its user travels. So it gets the local time as if that were UTC.
 */
export const localTimeFormatter = (locale: string | undefined, options: Intl.DateTimeFormatOptions) => {
  const formatter = new Intl.DateTimeFormat(locale, { ...options, timeZone: "UTC" })
  return (time: Date | number): string => {
    const date = new Date(time)
    return formatter.format(date.getTime() - date.getTimezoneOffset() * 60_000)
  }
}
