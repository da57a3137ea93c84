import { useClock } from "#web/api/hooks/use-clock.ts"

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** In seconds, largest first. */
const UNITS = [
  [365 * DAY, "y"],
  [30 * DAY, "mo"],
  [7 * DAY, "w"],
  [DAY, "d"],
  [HOUR, "h"],
  [MINUTE, "m"],
] as const

export const formatTimeAgo = (time: string | Date, now = Date.now()): string => {
  const seconds = (now - new Date(time).getTime()) / 1000
  if (Number.isNaN(seconds)) return ""
  const unit = UNITS.find(([length]) => seconds >= length)
  return unit ? `${Math.floor(seconds / unit[0])}${unit[1]} ago` : "just now"
}

/** A component of its own, so that the clock renders only this text again and not the row around it. */
export const TimeAgo = ({ time }: { readonly time: string | Date }) => formatTimeAgo(time, useClock().getTime())
