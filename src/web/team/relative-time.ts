const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS

type Units = ReadonlyArray<readonly [unit: Intl.RelativeTimeFormatUnit, ms: number]>

const UP_TO_WEEKS: Units = [
  ["week", 7 * DAY_MS],
  ["day", DAY_MS],
  ["hour", 60 * MINUTE_MS],
  ["minute", MINUTE_MS],
]
const UP_TO_YEARS: Units = [["year", 365 * DAY_MS], ["month", 30 * DAY_MS], ...UP_TO_WEEKS]

const WORDING = new Intl.RelativeTimeFormat("en", { numeric: "auto" })

/** A time ahead of this computer's clock reads "now". */
const formatIn =
  (units: Units) =>
  (time: string, now = Date.now()): string => {
    const elapsed = now - Date.parse(time)
    const [unit, length] = units.find(([, ms]) => elapsed >= ms) ?? []
    return unit && length ? WORDING.format(-Math.trunc(elapsed / length), unit) : "now"
  }

export const formatSentAgo = formatIn(UP_TO_YEARS)
export const formatAskedAgo = formatIn(UP_TO_WEEKS)
