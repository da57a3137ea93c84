const twoDigits = (number: number) => String(number).padStart(2, "0")

const partsOf = (seconds: number) => {
  const whole = Math.max(0, Math.floor(seconds))
  return { hours: Math.floor(whole / 3600), rest: `${twoDigits(Math.floor(whole / 60) % 60)}:${twoDigits(whole % 60)}` }
}

/** "01:05", and "1:02:05" from one hour on. */
export const formatCueTime = (seconds: number): string => {
  const { hours, rest } = partsOf(seconds)
  return hours > 0 ? `${hours}:${rest}` : rest
}

/** "00:01:05". */
export const formatClockTime = (seconds: number): string => {
  const { hours, rest } = partsOf(seconds)
  return `${twoDigits(hours)}:${rest}`
}

/** Accepts any number of parts: "1:02:03" and "62:03" are the same time. */
export const secondsOfClockTime = (time: string): number =>
  time.split(":").reduce((seconds, part) => seconds * 60 + Number(part), 0)
