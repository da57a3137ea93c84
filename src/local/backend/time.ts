export const MINUTE_MS = 60_000
export const DAY_MINUTES = 24 * 60

/** The format of all stored times, which can be sorted and compared as strings. */
export const isoTime = (ms: number): string => new Date(ms).toISOString()
