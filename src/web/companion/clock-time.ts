import { localTimeFormatter } from "#web/base/local-time-formatter.ts"

/** Made once: `toLocaleTimeString` makes a formatter at each call, which thousands of transcript rows would feel. */
const formatClock = localTimeFormatter(undefined, { hour: "2-digit", minute: "2-digit" })

/** The time of day in the user's locale; empty when the time doesn't parse. */
export const localClockTime = (time: number | string): string => {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? "" : formatClock(date)
}
